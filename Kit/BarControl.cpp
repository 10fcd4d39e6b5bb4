#include "Kit/BarControl.h"

#include "Kit/Look.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <ranges>

namespace
{

constexpr double thumbSize = 10;
constexpr int reachOfDrag = 150;

/// Where in its value's cell a thumb stands.
double valueOffset(BarControl::Part part) { return std::array{0.5, 0.0, 1.0}[part]; }

} // namespace

BarControl::BarControl()
{
    setFixedHeight(40);
    setMinimumWidth(80);
}

void BarControl::setContent(Content content)
{
    content_ = content.maximum < content.minimum ? Content{1, 0} : std::move(content);
    update();
}

void BarControl::setCurrentValue(std::optional<qint64> value)
{
    if (std::exchange(currentValue_, value) != value)
        update();
}

// Places

QRectF BarControl::occupiedBounds() const { return rect().adjusted(11, 13, -11, -13); }

double BarControl::locationOfEffectiveValue(double value) const
{
    const double cells = std::max(double(content_.maximum - content_.minimum + 1), 1.0);
    const QRectF bar = occupiedBounds();
    return bar.left() + bar.width() * std::clamp((value - double(content_.minimum)) / cells, 0.0, 1.0);
}

double BarControl::locationOfThumb(const Thumb &thumb) const
{
    return locationOfEffectiveValue(double(thumb.value) + valueOffset(thumb.part));
}

qint64 BarControl::valueOfLocation(double location, Part part) const
{
    const QRectF bar = occupiedBounds();
    const double cells = double(content_.maximum - content_.minimum + 1);
    const qint64 cell = std::llround(cells * (location - bar.left()) / bar.width() - valueOffset(part));
    return std::max(std::min(content_.minimum + cell, content_.maximum), content_.minimum);
}

QRectF BarControl::hitBoundsOfThumb(const Thumb &thumb) const
{
    const QRectF bar = occupiedBounds();
    const double left = locationOfThumb(thumb) - valueOffset(thumb.part) * thumbSize;
    return {QPointF(left, thumb.part == Lower ? bar.bottom() : 0),
            QPointF(left + thumbSize, thumb.part == Upper ? bar.top() : height())};
}

// Drawing

QColor BarControl::tint(bool isSecondary) const
{
    if (!isEnabled())
        return Look::text(30);
    return isSecondary ? Look::text(55) : palette().color(QPalette::Active, QPalette::Highlight);
}

void BarControl::drawThumb(QPainter &painter, const Thumb &thumb) const
{
    static const QPolygonF pointingRight({{-5, -5}, {0, -5}, {5, 0}, {0, 5}, {-5, 5}});
    const QColor color = thumb.part == Center ? Look::text(85) : tint(thumb.isSecondary);
    painter.setPen(QPen(color, 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(thumb.isHollow ? palette().window() : color);
    const auto draw = [&](double y, double degrees) {
        const double x = std::round(hitBoundsOfThumb(thumb).center().x());
        painter.drawPolygon(QTransform().translate(x, y).rotate(degrees).scale(0.9, 0.9).map(pointingRight));
    };
    if (thumb.part != Lower)
        draw(1 + thumbSize / 2, thumb.part == Upper ? 180 : 90);
    if (thumb.part != Upper)
        draw(height() - 1 - thumbSize / 2, thumb.part == Lower ? 0 : 270);
}

void BarControl::paintEvent(QPaintEvent *)
{
    const QRectF bar = occupiedBounds();
    const auto cells = [&](qint64 first, qint64 last) {
        const double left = std::round(locationOfEffectiveValue(double(first)));
        const double right = std::round(locationOfEffectiveValue(double(last) + 1));
        return QRectF(left, bar.top(), std::max(right - left, 1.0), bar.height());
    };
    QPainterPath outline;
    outline.addRoundedRect(bar.adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(outline, palette().base());
    for (const auto &[first, last, isSecondary] : content_.stretches) {
        if (last < first || last < content_.minimum || first > content_.maximum)
            continue;
        QColor color = tint(isSecondary);
        color.setAlphaF(color.alphaF() * 0.6F);
        painter.setClipRect(cells(first, last));
        painter.fillPath(outline, color);
    }
    painter.setClipping(false);
    painter.strokePath(outline, Look::text(45));

    if (currentValue_ && content_.minimum <= content_.maximum) {
        painter.setPen(Look::text(100));
        painter.setBrush(Look::text(50));
        painter.drawRect(cells(*currentValue_, *currentValue_).adjusted(-0.5, -2.5, 0.5, 2.5));
    }
    for (const Thumb &thumb : content_.thumbs | std::views::reverse)
        drawThumb(painter, thumb);
}

// Dragging

void BarControl::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const auto hit = std::ranges::find_if(content_.thumbs, [&](const Thumb &thumb) {
        return hitBoundsOfThumb(thumb).contains(event->position());
    });
    if (hit != content_.thumbs.end())
        drag_ = {*hit, event->position().x() - locationOfThumb(*hit)};
}

void BarControl::mouseMoveEvent(QMouseEvent *event)
{
    if (!drag_)
        return;
    // A pixel may hold many values: a thumb that is back in its place has its own again, not a neighbour.
    const double location = event->position().x() - drag_->offset;
    std::optional<qint64> value = valueOfLocation(location, drag_->thumb.part);
    if (value == drag_->thumb.value || std::abs(location - locationOfThumb(drag_->thumb)) < 0.5 ||
        !rect().adjusted(-reachOfDrag, -reachOfDrag, reachOfDrag, reachOfDrag).contains(event->pos()))
        value.reset();
    if (std::exchange(drag_->value, value) != value && dragged)
        dragged(drag_->thumb.identifier, value, true);
}

void BarControl::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (const auto drag = std::exchange(drag_, std::nullopt); drag && dragged)
        dragged(drag->thumb.identifier, drag->value, false);
}
