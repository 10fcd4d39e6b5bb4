#include "Kit/VXRoundedTextField.h"

#include <QPainter>
#include <QStyle>

VXRoundedTextField::VXRoundedTextField(const QString &text) : QLabel(text)
{
    QFont bold;
    bold.setBold(true);
    setFont(bold);
    setTextFormat(Qt::PlainText);
    setContentsMargins(5, 1, 5, 1);
}

void VXRoundedTextField::setRoundedBackgroundVisible(bool isVisible)
{
    roundedBackgroundVisible_ = isVisible;
    update();
}

void VXRoundedTextField::paintEvent(QPaintEvent *event)
{
    if (roundedBackgroundVisible_ && !text().isEmpty()) {
        const QRectF ground =
            QStyle::alignedRect(layoutDirection(), alignment(), sizeHint().boundedTo(size()), rect());
        QColor tint = palette().color(QPalette::Active, QPalette::Highlight);
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(tint.darker(154));
        tint.setAlphaF(0.3F);
        painter.setBrush(tint);
        const double radius = std::min({12.0, ground.height() / 2, ground.width() / 2});
        painter.drawRoundedRect(ground.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    }
    QLabel::paintEvent(event);
}
