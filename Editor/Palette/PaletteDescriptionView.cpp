#include "Editor/Palette/PaletteDescriptionView.h"

#include "Editor/Palette/PaletteRows.h"
#include "Editor/Shared/EditorResources.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"

#include <QPainter>

namespace
{

constexpr int headerHeight = 48;
constexpr int margin = 8;
constexpr int iconSize = 32;

struct Paragraph {
    QString text;
    QFont font;

    QRect frameAt(int top, int viewWidth) const
    {
        const QRect room(margin, top, viewWidth - 2 * margin, 1'000'000);
        const int height =
            text.isEmpty() ? 0 : QFontMetrics(font).boundingRect(room, Qt::TextWordWrap, text).height();
        return {room.topLeft(), QSize(room.width(), height)};
    }

    void draw(QPainter &painter, const QRect &frame, const QColor &color) const
    {
        painter.setFont(font);
        painter.setPen(color);
        painter.drawText(frame, Qt::TextWordWrap, text);
    }
};

/// The header band takes in the warning, and ends in a line.
struct Layout {
    Layout(const PaletteItem &item, int width)
        : warning{item.warning(), Drawing::font(10)},
          description{item.longDescription, Drawing::font(11)},
          warningFrame(warning.frameAt(headerHeight, width)),
          lineY(headerHeight + (warning.text.isEmpty() ? 0 : warningFrame.height() + margin)),
          descriptionFrame(description.frameAt(lineY + 1 + margin, width))
    {
    }

    Paragraph warning, description;
    QRect warningFrame;
    int lineY;
    QRect descriptionFrame;
};

} // namespace

PaletteDescriptionView::PaletteDescriptionView()
{
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void PaletteDescriptionView::setItem(const PaletteItem *item)
{
    item_ = item ? std::optional(*item) : std::nullopt;
    QStringList lines;
    if (item)
        lines = {item->title(), item->valuesLine(), item->warning(), item->longDescription};
    lines.removeAll(QString());
    setAccessibleDescription(lines.join('\n'));
    updateGeometry();
    update();
}

int PaletteDescriptionView::heightForWidth(int width) const
{
    return item_ ? Layout(*item_, width).descriptionFrame.bottom() + 3 : 1;
}

void PaletteDescriptionView::paintEvent(QPaintEvent *)
{
    if (!item_)
        return;
    const Layout layout(*item_, width());
    const bool warns = !layout.warning.text.isEmpty();
    const qreal scale = devicePixelRatioF();
    QPainter painter(this);
    painter.fillRect(0, 0, width(), layout.lineY,
                     Look::color(warns ? "Palette/DescriptionWarningBackgroundColor"
                                       : "Palette/DescriptionNoWarningBackgroundColor"));
    painter.fillRect(0, layout.lineY, width(), 1,
                     Look::color(warns ? "Palette/DescriptionWarningBorderColor"
                                       : "Palette/DescriptionNoWarningBorderColor"));

    constexpr int rim = iconSize / 8; // of the drawing
    const QString icon =
        item_->iconName
            ? item_->iconName
            : EditorResources::sharedResources().imageNameForDevice(item_->source->device().get());
    painter.drawPixmap(margin - rim, margin - rim,
                       Look::tintedIcon(icon, Look::text(100), iconSize + 2 * rim, scale));
    const int right = warns ? margin + 18 : margin;
    drawPaletteLine(painter, rect().adjusted(48, 8, -right, 0), item_->title(), paletteTitleFont(),
                    Look::text(100));
    drawPaletteLine(painter, rect().adjusted(58, 24, -right, 0), item_->valuesLine(), Drawing::font(11),
                    Look::text(72));
    if (warns)
        drawPaletteWarningIcon(painter, {width() - 18, 4}, scale);
    layout.warning.draw(painter, layout.warningFrame, Look::color("Palette/DescriptionWarningTextColor"));
    layout.description.draw(painter, layout.descriptionFrame, Look::text(100));
}
