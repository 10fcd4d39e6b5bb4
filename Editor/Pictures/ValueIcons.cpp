#include "Editor/Pictures/ValueIcons.h"

#include "Kit/Drawing.h"

#include <QPainter>

#include <cmath>
#include <numbers>

using namespace Drawing;

namespace
{

struct Gradient {
    QRgb start, end;
};
struct IconLook {
    QSize size;
    bool isRound;
    Gradient idle, outerHighlight, innerHighlight;
};

/// In the order of ValueIcon.
constexpr IconLook looks[] = {
    {{32, 12}, true, {0x678E67, 0x3B5639}, {0xABDDAC, 0x9DC09A}, {0x65B265, 0x457B43}},
    {{38, 12}, false, {0x6F8BAB, 0x3C5469}, {0xA5CAF3, 0x96B3D0}, {0x69A5EB, 0x4E82B0}},
};

/// Room around the letters of a glyph for their halo.
constexpr int glyphMargin = 3;

QImage iconImage(ValueIcon icon, bool isLit, qreal scale)
{
    return cached(QString("icon %1 %2").arg(int(icon)).arg(isLit), scale, [&] {
        const IconLook &look = looks[int(icon)];
        const QRectF outer(0, 0, look.size.width(), 11);
        const auto fill = [&](QPainter &painter, double inset, double radius, const QBrush &brush) {
            const QRectF rect = outer.adjusted(inset, inset, -inset, -inset);
            radius = look.isRound ? rect.height() / 2 : radius;
            painter.setPen(Qt::NoPen);
            painter.setBrush(brush);
            painter.drawRoundedRect(rect, radius, radius);
        };
        const QImage shape = picture(look.size, scale, [&](QPainter &painter) {
            painter.translate(0, 1);
            fill(painter, 0.5, 5, Qt::black);
        });
        return picture(look.size, scale, [&](QPainter &painter) {
            const Gradient rim = isLit ? look.outerHighlight : look.idle;
            const Gradient inside = isLit ? look.innerHighlight : look.idle;
            painter.drawImage(QPointF(), shadowOf(shape, QColor(0, 0, 0, 115), 2));
            fill(painter, 0, 2, gradient(outer, rim.start, rim.end));
            fill(painter, 1.5, 1, gradient(outer.adjusted(0, 1.5, 0, -1.5), inside.end, inside.start));
        });
    });
}

} // namespace

ValueIcon valueIconFor(ConnectionType type)
{
    return type == ConnectionType::Binary ? ValueIcon::StandardBoolean : ValueIcon::StandardInteger;
}

QSize valueIconSize(ValueIcon icon) { return looks[int(icon)].size; }
QImage idleImage(ValueIcon icon, qreal scale) { return iconImage(icon, false, scale); }
QImage highlightImage(ValueIcon icon, qreal scale) { return iconImage(icon, true, scale); }

QString valueText(ValueIcon icon, qint32 value)
{
    static const QString off = localized("OFF"), on = localized("ON"), none = "---";
    if (icon == ValueIcon::StandardBoolean)
        return value == 0 ? off : value == 1 ? on : none;
    return value == noValue ? none : QString::number(value);
}

void InputOutputImages::draw(QPainter &painter, const QPointF &center, ValueIcon icon, qint32 value,
                             int fadeProgress)
{
    const QSize size = valueIconSize(icon);
    painter.drawImage(center - QPointF(size.width() / 2, size.height() / 2), frame(icon, fadeProgress));

    // Numbers are spelled digit by digit, since there are too many of them to keep.
    const QString text = valueText(icon, value);
    QVarLengthArray<QString, 11> parts;
    const qsizetype partLength = icon == ValueIcon::StandardInteger ? 1 : text.size();
    for (qsizetype i = 0; i < text.size(); i += partLength)
        parts << text.mid(i, partLength);
    const auto widthOf = [&](const QString &part) {
        return std::floor(glyph(part, false).deviceIndependentSize().width()) - 2 * glyphMargin;
    };
    double width = 0;
    for (const QString &part : parts)
        width += widthOf(part);
    const auto drawGlyphs = [&](bool halo) {
        QPointF place =
            center - QPointF(std::round(width / 2) + glyphMargin, size.height() / 2 + glyphMargin);
        for (const QString &part : parts) {
            painter.drawImage(place, glyph(part, halo));
            place.rx() += widthOf(part);
        }
    };
    if (width > size.width() - 2)
        drawGlyphs(true);
    drawGlyphs(false);
}

const QImage &InputOutputImages::frame(ValueIcon icon, int fadeProgress)
{
    const int index =
        std::clamp(fadeProgress - (SingleConnection::fadeSteps - frameCount), 0, frameCount - 1);
    QImage &image = frames_[int(icon)][index];
    if (image.isNull())
        image = cached(QString("frame %1 %2").arg(int(icon)).arg(index), scale_, [&] {
            const double lit = std::cos((index + 1) * std::numbers::pi / (frameCount + 1)) / 2 + 0.5;
            const auto part = [&](bool isLit, double share) {
                return picture(valueIconSize(icon), scale_, [&](QPainter &painter) {
                    painter.setOpacity(share);
                    painter.drawImage(QPointF(), iconImage(icon, isLit, scale_));
                });
            };
            return picture(valueIconSize(icon), scale_, [&](QPainter &painter) {
                painter.setCompositionMode(QPainter::CompositionMode_Plus);
                painter.drawImage(QPointF(), part(false, 1 - lit));
                painter.drawImage(QPointF(), part(true, lit));
            });
        });
    return image;
}

const QImage &InputOutputImages::glyph(const QString &text, bool halo)
{
    QImage &image = glyphs_[halo][text];
    if (image.isNull())
        image = cached((halo ? "halo " : "glyph ") + text, scale_, [&] {
            const QFontMetricsF metrics(font(9));
            const QSizeF size(std::round(metrics.horizontalAdvance(text)) + 2 * glyphMargin,
                              12 + 2 * glyphMargin);
            const QImage letters = picture(size, scale_, [&](QPainter &painter) {
                painter.setFont(font(9));
                painter.setPen(Qt::white);
                painter.drawText(QPointF(glyphMargin, glyphMargin + 9), text);
            });
            return halo ? picture(size, scale_, [&](QPainter &painter) { drawHaloOf(painter, letters); })
                        : letters;
        });
    return image;
}

void OutputValueIcon::drawAtPoint(QPainter &painter, const QPointF &topLeft, qreal scale) const
{
    if (drawsIdleImage && hiliteStep < fadingBelow)
        painter.drawImage(topLeft, idleImage(icon, scale));
    painter.save();
    painter.setOpacity(painter.opacity() * std::min(1.0, double(hiliteStep) / fadingBelow));
    painter.drawImage(topLeft, highlightImage(icon, scale));
    painter.restore();
}
