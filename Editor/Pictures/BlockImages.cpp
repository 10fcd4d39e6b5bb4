#include "Editor/Pictures/BlockImages.h"

#include "Editor/Shared/EditorResources.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"
#include "Programming/Sources/DeviceElement.h"
#include "Programming/Sources/SourceElement.h"

#include <QApplication>
#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <set>

using namespace Drawing;

namespace BlockImages
{

namespace
{

constexpr double titleLeft = 39;

QPainterPath cappedRectPathInRect(const QRectF &rect, bool roundedTop, bool roundedBottom)
{
    const double height = rect.height();
    const QRectF left(rect.topLeft(), QSizeF(height, height));
    const QRectF right = left.translated(rect.width() - height, 0);
    QPainterPath path(QPointF(rect.left(), rect.center().y()));
    const auto corner = [&](bool isRounded, const QRectF &cap, int angle, const QPointF &point) {
        isRounded ? path.arcTo(cap, angle, -90) : path.lineTo(point);
        // A square corner's side goes on to the middle, where an arc would end.
        if (!isRounded && angle % 180)
            path.lineTo(point.x(), rect.center().y());
    };
    corner(roundedTop, left, 180, rect.topLeft());
    corner(roundedTop, right, 90, rect.topRight());
    corner(roundedBottom, right, 0, rect.bottomRight());
    corner(roundedBottom, left, 270, rect.bottomLeft());
    path.closeSubpath();
    return path;
}

bool isBinary(const ConnectionRow &row) { return row.type == ConnectionType::Binary; }
QPointF locationOfInput(const ConnectionRow &row) { return {row.x, row.y.value_or(6)}; }

/// Round where ON/OFF values come and go, square where numbers do.
struct Shapes {
    explicit Shapes(const ElementImageBuilder &face)
        : size(width, face.inputs.empty() ? bodyHeight : heightWithInputs),
          body(0, size.height() - bodyHeight, width, bodyHeight)
    {
        const bool roundOutput = face.outputs.empty() || isBinary(face.outputs.front());
        const bool top = face.inputs.empty()
                             ? roundOutput
                             : size_t(std::ranges::count_if(face.inputs, isBinary)) * 2 > face.inputs.size();
        const bool bottom = face.outputs.empty() ? top : roundOutput;
        outer = cappedRectPathInRect(body, top, bottom);
        inner = cappedRectPathInRect(body.adjusted(2, 2, -2, -2), top, bottom);

        outerStubs.setFillRule(Qt::WindingFill);
        innerStubs.setFillRule(Qt::WindingFill);
        for (const ConnectionRow &input : face.inputs) {
            const bool isRound = isBinary(input);
            const QRectF stub = (isRound ? QRectF(-14, -6, 28, 10) : QRectF(-18, -6, 36, 11))
                                    .translated(locationOfInput(input));
            const double rim = isRound ? 1 : 2;
            outerStubs.addPath(cappedRectPathInRect(stub, isRound, isRound));
            innerStubs.addPath(cappedRectPathInRect(stub.adjusted(2, rim, -2, -rim), isRound, isRound));
        }
    }

    QSizeF size;
    QRectF body;
    QPainterPath outer, inner, outerStubs, innerStubs;
};

/// Equal for faces with equal shapes.
QString keyOfShapes(const ElementImageBuilder &face)
{
    QString key(QChar(face.outputs.empty() ? 0 : 1 + isBinary(face.outputs.front())));
    for (const ConnectionRow &input : face.inputs) {
        const QPoint location = (locationOfInput(input) * 8).toPoint();
        key.append(char16_t(isBinary(input))).append(char16_t(location.x())).append(char16_t(location.y()));
    }
    return key;
}

void drawIcon(QPainter &painter, const ElementImageBuilder &face, const QString &nameOfOwn,
              const QRectF &body, qreal scale)
{
    if (!*face.backgroundIcon)
        return;
    const QRectF box(0, 0, 20, 20);
    const qreal sharpness = std::max(scale, 1.0);
    const QPixmap own = EditorResources::iconOfEntry(nameOfOwn).pixmap(QSize(16, 16), sharpness);
    const QImage icon = picture(box.size(), scale, [&](QPainter &iconPainter) {
        if (own.isNull()) {
            const QPixmap drawing = Look::tintedIcon(face.backgroundIcon, QColor(0x232629), 20, sharpness);
            return iconPainter.drawPixmap(box, drawing, drawing.rect());
        }
        QRectF frame(QPointF(), QSizeF(own.size()).scaled(16, 16, Qt::KeepAspectRatio));
        frame.moveCenter(box.center());
        iconPainter.drawPixmap(frame, own, own.rect());
    });
    const QImage glow = shadowOf(icon, Qt::white, 2);
    for (const QImage *layer : {&glow, &glow, &icon})
        painter.drawImage(QPointF(15, body.top() + 4), *layer);
}

void drawTitles(QPainter &painter, const ElementImageBuilder &face, const QRectF &body)
{
    // Answers where the title begins.
    const auto draw = [&](const QString &title, int pixels, double anchor, Qt::Alignment alignment,
                          double right, double baseline, const QColor &color) {
        if (title.isEmpty())
            return double(width);
        painter.setFont(font(pixels));
        const QFontMetricsF metrics(painter.font());
        // No more than this ever shows, however long a block's text is.
        const QString line = title.left(100).replace('\n', ' ').replace('\r', ' ').replace('\t', ' ');
        const double length = std::ceil(metrics.horizontalAdvance(line));
        const double before = alignment == Qt::AlignRight     ? length
                              : alignment == Qt::AlignHCenter ? std::floor(length / 2)
                                                              : 0;
        const double x = std::max(titleLeft, anchor - before);
        painter.setPen(color);
        painter.drawText(QPointF(x, body.top() + baseline),
                         x + length > right ? metrics.elidedText(line, Qt::ElideRight, right - x) : line);
        return x;
    };
    const bool hasTwoLines = !face.backgroundSecondaryValue.isEmpty();
    const bool hasLabels =
        std::ranges::any_of(face.inputs, [](const auto &input) { return bool(input.label); });
    const int pixels = hasTwoLines || hasLabels ? 10 : 11;
    const int baseline = hasTwoLines ? 14 : hasLabels ? 22 : 18;
    const QColor gray(222, 222, 222);
    const double tertiaryLeft =
        draw(face.backgroundTertiaryValue, pixels, 176, Qt::AlignRight, 176, 18, gray);
    draw(face.backgroundPrimaryValue, pixels, titleLeft, Qt::AlignLeft, std::min(168.0, tertiaryLeft - 3),
         baseline, Qt::white);
    draw(face.backgroundSecondaryValue, 9, 90, Qt::AlignHCenter, 168, 22, gray);

    // Below the points, where no value covers them.
    painter.setFont(font(8));
    painter.setPen(Qt::white);
    for (const ConnectionRow &input : face.inputs)
        if (input.label) {
            const QString label = localized(input.label);
            const double length = QFontMetricsF(painter.font()).horizontalAdvance(label);
            const QPointF point = locationOfInput(input);
            painter.drawText(
                QPointF(std::max(titleLeft - 3, point.x() - std::round(length / 2)), point.y() + 12), label);
        }
}

} // namespace

Colors colorsOf(BlockColors family)
{
    // In the order of BlockColors.
    static constexpr QRgb colors[][2] = {{0x000000, 0xFFFFFF}, {0xAFAFB9, 0x5F5F5F}, {0x87B9BE, 0x557882},
                                         {0x877DAF, 0x50466E}, {0xA0AF82, 0x5A6441}, {0x7D9BAF, 0x415569},
                                         {0x6E6E6E, 0x1E1E1E}, {0xB9B969, 0x6E6E37}, {0xAF8C82, 0x644B41}};
    static_assert(std::size(colors) == size_t(BlockColors::Property) + 1);
    return {colors[int(family)][0], colors[int(family)][1]};
}

ElementImageBuilder faceOf(const ActionElement &block)
{
    ElementImageBuilder face = block.imageBuilder();
    if (qstrcmp(face.backgroundIcon, "GenericDevice") != 0)
        return face;
    const HIDDevice *device = nullptr;
    if (const auto *controller = dynamic_cast<const DeviceElement *>(&block))
        device = controller->deviceAttributes().get();
    else if (const auto *control = dynamic_cast<const SourceElement *>(&block);
             control && control->identity())
        device = control->identity()->deviceAttributes().get();
    static std::set<QByteArray> names; // faces only point to them
    face.backgroundIcon =
        names.insert(EditorResources::sharedResources().imageNameForDevice(device).toLatin1())
            .first->constData();
    return face;
}

QImage compositeImage(const ElementImageBuilder &face, bool withSelectionHighlight, qreal scale)
{
    const QString nameOfOwnIcon = EditorResources::sharedResources().iconNameForApplication(face.application);
    const QChar end(0xFFFF);
    QString key = keyOfShapes(face);
    key.append(QChar(int(face.colors))).append(char16_t(withSelectionHighlight));
    key.append(QLatin1String(face.backgroundIcon));
    for (const QString *text : {&nameOfOwnIcon, &face.backgroundPrimaryValue, &face.backgroundSecondaryValue,
                                &face.backgroundTertiaryValue})
        key.append(end).append(*text);
    for (const ConnectionRow &input : face.inputs)
        key.append(end).append(QLatin1String(input.label.english()));

    return cached(key, scale, [&] {
        const Shapes shapes(face);
        const Colors colors = colorsOf(face.colors);
        const QImage titles =
            picture(shapes.size, scale, [&](QPainter &painter) { drawTitles(painter, face, shapes.body); });
        return picture(shapes.size, scale, [&](QPainter &painter) {
            const QRectF inside = shapes.inner.boundingRect();
            painter.fillPath(shapes.outer, withSelectionHighlight
                                               ? QBrush(Qt::white)
                                               : gradient(shapes.body, colors.start, colors.end));
            painter.fillPath(shapes.inner, gradient(inside, colors.end, colors.start));
            painter.fillPath(shapes.outerStubs, gradient(inside, colors.start, colors.end));
            painter.fillPath(shapes.innerStubs,
                             gradient(shapes.innerStubs.boundingRect(), colors.end, colors.start));
            drawIcon(painter, face, nameOfOwnIcon, shapes.body, scale);
            drawHaloOf(painter, titles);
            painter.drawImage(QPointF(), titles);
        });
    });
}

void drawModifierStatus(QPainter &painter, const ActionElement &block, const QPointF &corner, qreal scale)
{
    const auto *modified = dynamic_cast<const ModifiedActionElement *>(&block);
    if (!modified || !modified->drawsModifierStatus())
        return;
    enum Status { Free, Met, Unmet };
    const Status status = !modified->hasRequiredModifiers() ? Free
                          : modified->modifiersSatisfied()  ? Met
                                                            : Unmet;
    const QImage light = cached(QString("modifiers %1").arg(int(status)), scale, [&] {
        const auto faded = [](QColor color, float opacity) {
            color.setAlphaF(opacity);
            return color;
        };
        const struct {
            QColor fill, rim, middle;
        } looks[] = {
            {faded(Qt::black, 0.15F), faded(Qt::black, 0.3F), Qt::transparent},
            {faded(Look::color("Status/Green"), 0.8F), faded(Qt::white, 0.7F), faded(Qt::white, 0.45F)},
            {faded(Look::color("Status/Red"), 0.9F), faded(Qt::white, 0.35F), Qt::transparent},
        };
        const auto &[fill, rim, middle] = looks[status];
        return picture({10, 10}, scale, [&](QPainter &lightPainter) {
            const QRectF circle(1, 1, 8, 8);
            lightPainter.setPen(rim);
            lightPainter.setBrush(fill);
            lightPainter.drawEllipse(circle);
            lightPainter.setPen(Qt::NoPen);
            lightPainter.setBrush(middle);
            lightPainter.drawEllipse(circle - QMarginsF(2.5, 2.5, 2.5, 2.5));
        });
    });
    painter.drawImage(corner + QPointF(5, 9), light);
}

QColor selectionColor(bool isActive)
{
    return isActive ? QApplication::palette().color(QPalette::Active, QPalette::Highlight)
                    : QColor(150, 150, 150);
}

QImage selectionGlowImage(const ElementImageBuilder &face, bool isActive, qreal scale)
{
    return cached((isActive ? "active glow " : "glow ") + keyOfShapes(face), scale, [&] {
        const Shapes shapes(face);
        const QSizeF size = shapes.size + QSizeF(2 * glowMargin, 2 * glowMargin);
        const QColor color = selectionColor(isActive);
        const QImage shape = picture(size, scale, [&](QPainter &painter) {
            painter.translate(glowMargin, glowMargin);
            for (const QPainterPath *path : {&shapes.outer, &shapes.outerStubs})
                painter.fillPath(*path, color);
        });
        const QImage glow = shadowOf(shape, isActive ? color : QColor(142, 142, 147), glowMargin);
        return picture(size, scale, [&](QPainter &painter) {
            painter.drawImage(QPointF(), glow);
            painter.setOpacity(isActive ? 1 : 0.65);
            painter.drawImage(QPointF(), glow);
            painter.setOpacity(1);
            painter.drawImage(QPointF(), shape);
        });
    });
}

} // namespace BlockImages
