#include "Kit/StatusView.h"

#include "Kit/Look.h"

#include <QPainter>

void StatusView::drawStatus(QPainter &painter, const QString &status, const QRect &rect)
{
    constexpr QMargins padding(15, 5, 15, 5);
    constexpr int flags = Qt::AlignHCenter | Qt::AlignVCenter | Qt::TextWordWrap;
    const QRect area = rect - padding;
    const QFontMetrics metrics = painter.fontMetrics();
    QString text = status;
    QRect bounds = metrics.boundingRect(area, flags, text);
    for (int room = metrics.horizontalAdvance(text); !area.contains(bounds) && room > 0;) {
        room = room * 9 / 10;
        text = metrics.elidedText(status, Qt::ElideRight, room);
        bounds = metrics.boundingRect(area, flags, text);
    }
    if (text.isEmpty())
        return;

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Look::text(18));
    painter.setBrush(Look::text(8));
    painter.drawRoundedRect(QRectF(bounds + padding).adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
    painter.setPen(Look::text(100));
    painter.drawText(area, flags, text);
    painter.restore();
}
