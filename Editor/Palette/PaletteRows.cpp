#include "Editor/Palette/PaletteRows.h"

#include "Devices/Controls/HIDDeviceValue.h"
#include "Editor/Shared/EditorResources.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"
#include "Platform/Machine.h"
#include "Platform/Timer.h"

#include <QPainter>

#include <set>

using namespace Platform;

namespace
{

constexpr double secondsOfFadeStep = 0.04;
constexpr int margin = 4;
constexpr int warningIconSize = 14;

struct Fades {
    std::set<FadingActivityView *> views;
    Timer timer;
};

Fades &fades()
{
    static auto &fades = *new Fades;
    return fades;
}

void endFade(FadingActivityView *view)
{
    if (fades().views.erase(view) && fades().views.empty())
        fades().timer.invalidate();
}

} // namespace

void drawPaletteLine(QPainter &painter, const QRect &rect, const QString &text, const QFont &font,
                     const QColor &color, Qt::Alignment alignment)
{
    painter.setFont(font);
    painter.setPen(color);
    painter.drawText(rect, alignment | Qt::AlignTop | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, rect.width()));
}

QFont paletteTitleFont()
{
    QFont font = Drawing::font(11);
    font.setBold(true);
    return font;
}

void drawPaletteWarningIcon(QPainter &painter, const QPoint &corner, qreal scale)
{
    constexpr int rim = 2; // of the drawing
    painter.drawPixmap(corner - QPoint(rim, rim),
                       Look::tintedIcon("RoundWarningIcon",
                                        Look::color("Palette/DescriptionWarningTextColor"),
                                        warningIconSize + 2 * rim, scale));
}

PaletteRow::PaletteRow(const QString &text, int rowHeight) : QListWidgetItem(text)
{
    setSizeHint({0, rowHeight});
}

PaletteDivider::PaletteDivider(const QString &title) : PaletteRow(title, height)
{
    setFlags(Qt::NoItemFlags);
}

void PaletteDivider::draw(QPainter &painter, const QRect &bounds)
{
    painter.fillRect(bounds, Look::color("Palette/DividerBackgroundColor"));
    painter.fillRect(0, bounds.bottom(), bounds.width(), 1, Look::color("Palette/DividerBorderImage"));
    drawPaletteLine(painter, bounds.adjusted(10, 0, -margin, 0), text(), Drawing::font(11), Look::text(72));
}

// Lighting up

FadingActivityView::~FadingActivityView()
{
    follow(nullptr);
    endFade(this);
}

void FadingActivityView::follow(std::shared_ptr<ActivitySourceValue> value)
{
    if (value_) {
        value_->stopEvents();
        value_->setDelegate(nullptr);
    }
    value_ = std::move(value);
    if (value_) {
        value_->setDelegate(this);
        value_->startEvents();
    }
}

void FadingActivityView::lightUp()
{
    const bool lookedLit = light_.hiliteStep >= OutputValueIcon::fadingBelow;
    if (!light_.resetFade())
        return;
    if (fades().views.empty())
        fades().timer.start(now() + secondsOfFadeStep, secondsOfFadeStep, advanceFades, WhileModal::Fire);
    fades().views.insert(this);
    if (!lookedLit)
        redraw();
    didLightUp();
}

void FadingActivityView::advanceFades()
{
    for (FadingActivityView *view : std::set(fades().views)) {
        if (!view->light_.advanceFade())
            endFade(view);
        if (view->light_.hiliteStep < OutputValueIcon::fadingBelow)
            view->redraw();
    }
}

// Items

PaletteItemView::PaletteItemView(PaletteItem item)
    : FadingActivityView(item.title(), height), item_(std::move(item))
{
    if (!item_.showsActivity())
        return;
    light_.icon = valueIconFor(*item_.values.type);
    follow(HIDElementValue::hidElementValueWithElement(item_.elementType, item_.source));
}

void PaletteItemView::refresh()
{
    picture_ = {};
    setText(item_.title());
}

std::optional<bool> PaletteItemView::activitySourceValueShouldChange(ActivitySourceValue &, qint64 from,
                                                                     qint64 to)
{
    return std::abs(to - from) >= item_.outputChangeThreshold();
}

void PaletteItemView::didLightUp()
{
    if (item_.elementType->scroll)
        listWidget()->scrollToItem(this);
}

const QPixmap &PaletteItemView::picture()
{
    if (picture_.isNull() || picture_.devicePixelRatio() != scale())
        picture_ = item_.picture(scale());
    return picture_;
}

QRect PaletteItemView::imageFrame()
{
    const QSize size = picture().deviceIndependentSize().toSize();
    const int below = !item_.isBlock()    ? 14
                      : item_.values.type ? 5
                                          : 11; // bodies stand alike, with or without output
    return {QPoint((frame().width() - size.width()) / 2, height - below - size.height()), size};
}

QPoint PaletteItemView::gripAt(const QPoint &point)
{
    const auto held = [](int place, int length) {
        return place < 0 ? 10 : place > length ? length - 10 : place;
    };
    const QRect body = imageFrame().adjusted(0, 0, 0, -7);
    return {held(point.x() - body.x(), body.width()), held(point.y() - body.y(), body.height())};
}

void PaletteItemView::draw(QPainter &painter, const QRect &bounds)
{
    const bool hasWarning = !item_.warning().isEmpty();
    const int inset = hasWarning ? 2 * margin + warningIconSize : margin;
    drawPaletteLine(painter, bounds.adjusted(inset, margin - 1, -inset, 0),
                    item_.isBlock() ? text() + ' ' + localized("Building Block") : text(), paletteTitleFont(),
                    Look::text(!item_.isDragDisabled ? 100
                               : isSelected()        ? 72
                                                     : 45),
                    Qt::AlignHCenter);
    if (hasWarning)
        drawPaletteWarningIcon(painter, {bounds.width() - margin - warningIconSize, margin}, scale());

    const QRect image = imageFrame();
    painter.setOpacity(!item_.isDragDisabled ? 1 : isSelected() ? 0.6 : 0.35);
    painter.drawPixmap(image.topLeft(), picture());
    const QSize icon = valueIconSize(light_.icon);
    drawValueIcon(
        painter,
        {image.topLeft() + QPoint((image.width() - icon.width()) / 2, image.height() - icon.height()), icon});
}

void PaletteItemView::drawValueIcon(QPainter &painter, const QRect &place)
{
    light_.drawAtPoint(painter, place.topLeft(), scale());
}

// Devices

PaletteSourceView::PaletteSourceView(std::shared_ptr<HIDActivitySource> source)
    : FadingActivityView({}, height), source_(std::move(source))
{
}

void PaletteSourceView::refresh() { setText(source_->userVisibleName()); }

void PaletteSourceView::draw(QPainter &painter, const QRect &bounds)
{
    // Listening goes through all controls, which can wait until there is a glow to be seen.
    if (!isFollowing() && source_->active() && source_->coordinator()->isAvailable())
        follow(std::make_shared<HIDDeviceValue>(source_));

    const auto line = [&](int x, int y, const QString &text, const QFont &font, int opacity) {
        drawPaletteLine(painter, bounds.adjusted(x, y, -margin, 0), text, font, Look::text(opacity));
    };
    line(68, 4, source_->name(), paletteTitleFont(), 100);
    line(68, 18, source_->manufacturer(), Drawing::font(11), 72);
    if (source_->index())
        line(68, 32, QString::number(source_->index()), Drawing::font(10), 72);
    line(88, 32, source_->type(), Drawing::font(10), 72);

    constexpr QPoint corner(8, 2);
    EditorResources &resources = EditorResources::sharedResources();
    if (hiliteStep() < OutputValueIcon::fadingBelow) {
        painter.setOpacity(source_->active() ? 1 : 0.35); // until it is ready, a turn later
        painter.drawPixmap(corner, resources.normalIconForDevice(source_->device().get(), scale()));
    }
    if (hiliteStep() > 0) {
        painter.setOpacity(std::min(1.0, double(hiliteStep()) / OutputValueIcon::fadingBelow));
        QPixmap glowing = resources.hiliteIconForDevice(source_->device().get(), scale());
        if (isSelected() && Look::isDark()) // the usual glow is lost on the selection's colour
            glowing = EditorResources::imageByShadowingImage(glowing, Qt::white, 2, 1);
        const qreal rim = (glowing.deviceIndependentSize().width() - 48) / 2;
        painter.drawPixmap(corner - QPointF(rim, rim), glowing);
    }
}
