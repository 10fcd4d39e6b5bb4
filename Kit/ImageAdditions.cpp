#include "Kit/ImageAdditions.h"

#include <QPainter>

static QImage covered(QImage ground, const QImage &image, double opacity)
{
    QPainter painter(&ground);
    painter.setOpacity(opacity);
    painter.drawImage(QRectF({}, ground.deviceIndependentSize()), image);
    painter.end();
    return ground;
}

QImage imageByOverlayingOntoColor(const QImage &image, const QColor &color, double fraction)
{
    QImage ground = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    ground.fill(color);
    return covered(ground, image, fraction);
}

QImage imageByOverlaying(QImage image, QImage overlay, const QColor &color, double fraction)
{
    QPainter tint(&overlay);
    tint.setCompositionMode(QPainter::CompositionMode_SourceIn);
    tint.fillRect(overlay.rect(), color);
    tint.end();
    return covered(std::move(image), overlay, fraction);
}
