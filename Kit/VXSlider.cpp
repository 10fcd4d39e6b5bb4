#include "Kit/VXSlider.h"

#include "Kit/Layout.h"
#include "Kit/Look.h"

#include <QPainter>
#include <QStyleOptionSlider>
#include <QWheelEvent>

static constexpr int markLength = 4;

VXSlider::VXSlider(QMap<int, QString> tickMarks) : QSlider(Qt::Horizontal), tickMarks_(std::move(tickMarks))
{
    setRange(tickMarks_.firstKey(), tickMarks_.lastKey());
    setPageStep(1);
    setFocusPolicy(Qt::TabFocus);
    connect(this, &QSlider::actionTriggered, this, &VXSlider::snap);
}

/// A drag goes to the nearest mark, a step to the next one in its direction.
void VXSlider::snap(int action)
{
    const int position = sliderPosition();
    const auto above = tickMarks_.lowerBound(position);
    if (above.key() == position)
        return;
    const int higher = above.key(), lower = std::prev(above).key();
    const bool goesUp = action == SliderMove ? higher - position <= position - lower : position > value();
    setSliderPosition(goesUp ? higher : lower);
}

int VXSlider::heightOfMarks() const { return markLength + fontMetrics().height(); }

QSize VXSlider::sizeHint() const { return {200, Layout::rowHeight + heightOfMarks()}; }

void VXSlider::initStyleOption(QStyleOptionSlider *option) const
{
    QSlider::initStyleOption(option);
    option->rect.setHeight(height() - heightOfMarks());
}

void VXSlider::wheelEvent(QWheelEvent *event) { event->ignore(); }

void VXSlider::paintEvent(QPaintEvent *event)
{
    QSlider::paintEvent(event);
    QStyleOptionSlider option;
    initStyleOption(&option);
    QPainter painter(this);
    const int top = height() - heightOfMarks() - 2;
    for (const auto &[mark, caption] : tickMarks_.asKeyValueRange()) {
        option.sliderPosition = mark;
        const int x =
            style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this).center().x();
        painter.fillRect(x, top, 1, markLength, Look::text(45));
        const int length = fontMetrics().horizontalAdvance(caption);
        painter.drawText(std::max(std::min(x - length / 2, width() - length), 0),
                         top + markLength + fontMetrics().ascent(), caption);
    }
}
