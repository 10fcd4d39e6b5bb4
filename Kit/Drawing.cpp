#include "Kit/Drawing.h"

#include "Basics/Color.h"
#include "Kit/Look.h"

#include <QApplication>
#include <QCache>
#include <QPainter>

#include <cmath>
#include <numeric>

namespace Drawing
{

namespace
{

struct Pictures {
    Pictures()
    {
        observations.observe(Look::Changed, [this](const auto &) { images.clear(); });
    }
    QCache<std::pair<QString, qreal>, QImage> images{64 << 20};
    Platform::Observations observations;
};

/// Blurs along the rows, and answers with rows and columns exchanged.
std::vector<float> blurredAndTurned(const std::vector<float> &values, int width, int height,
                                    const std::vector<float> &weights)
{
    const int reach = int(weights.size() / 2);
    std::vector<float> turned(values.size());
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (const float value = values[y * width + x]; value > 0)
                for (int to = std::max(0, x - reach); to <= std::min(width - 1, x + reach); ++to)
                    turned[to * height + y] += value * weights[to - x + reach];
    return turned;
}

} // namespace

QImage picture(const QSizeF &size, qreal scale, const std::function<void(QPainter &)> &paint)
{
    QImage image(int(std::ceil(size.width() * scale)), int(std::ceil(size.height() * scale)),
                 QImage::Format_ARGB32_Premultiplied);
    if (image.isNull())
        return image;
    image.fill(Qt::transparent);
    {
        // Painters ignore a pixel ratio below 1, as previews have it.
        QPainter painter(&image);
        painter.scale(scale, scale);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        paint(painter);
    }
    image.setDevicePixelRatio(scale);
    return image;
}

QImage cached(const QString &key, qreal scale, const std::function<QImage()> &make)
{
    static Pictures pictures;
    if (const QImage *image = pictures.images.object({key, scale}))
        return *image;
    const QImage image = make();
    pictures.images.insert({key, scale}, new QImage(image), image.sizeInBytes());
    return image;
}

QImage shadowOf(const QImage &image, const QColor &color, double blur)
{
    const double sigma = blur / 2 * image.devicePixelRatio();
    const int reach = int(std::ceil(2.5 * sigma));
    std::vector<float> weights;
    for (int distance = -reach; distance <= reach; ++distance)
        weights.push_back(float(std::exp(-distance * distance / (2 * sigma * sigma))));
    const float sum = std::accumulate(weights.begin(), weights.end(), 0.0f);
    for (float &weight : weights)
        weight /= sum;

    QImage shadow = image;
    const std::span pixels(reinterpret_cast<QRgb *>(shadow.bits()),
                           size_t(shadow.sizeInBytes()) / sizeof(QRgb));
    std::vector<float> alphas(pixels.size());
    std::ranges::transform(pixels, alphas.begin(), [](QRgb pixel) { return float(qAlpha(pixel)); });
    alphas = blurredAndTurned(alphas, image.width(), image.height(), weights);
    alphas = blurredAndTurned(alphas, image.height(), image.width(), weights);
    std::ranges::transform(alphas, pixels.begin(),
                           [rgb = color.rgb() & RGB_MASK, opacity = color.alphaF()](float alpha) {
                               return qPremultiply(rgb | QRgb(alpha * opacity + 0.5f) << 24);
                           });
    return shadow;
}

void drawHaloOf(QPainter &painter, const QImage &letters)
{
    const QImage halo = shadowOf(letters, QColor(0, 0, 0, 128), 2.5);
    for (int i = 0; i < 4; ++i)
        painter.drawImage(QPointF(), halo);
}

QBrush gradient(const QRectF &rect, const QColor &top, const QColor &bottom)
{
    QLinearGradient colors(rect.topLeft(), rect.bottomLeft());
    colors.setStops({{0, top}, {1, bottom}});
    return colors;
}

QFont font(int pixels)
{
    QFont result(QApplication::font().family());
    result.setPixelSize(pixels);
    result.setWeight(pixels < 10 ? QFont::DemiBold : QFont::Normal);
    return result;
}

QColor colorOf(const Color &color)
{
    const Color::RGBA rgba = color.rgba().value_or(Color::RGBA());
    return QColor::fromRgbF(float(rgba.red), float(rgba.green), float(rgba.blue), float(rgba.alpha));
}

} // namespace Drawing
