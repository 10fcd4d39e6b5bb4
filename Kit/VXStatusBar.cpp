#include "Kit/VXStatusBar.h"

#include "Basics/Localizers.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"

#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QToolButton>

namespace
{

constexpr int edge = 15;   ///< of the bar
constexpr int gap = 20;    ///< between two items
constexpr int capsule = 9; ///< an item's widget reaches so far into the gaps, for its outline and for clicks
constexpr int lightSize = 12;
constexpr int titleOffset = lightSize + 5;

int widthOf(const VXStatusBarItem &item) { return item.sizeHint().width() - 2 * capsule; }

QFont smallerFont()
{
    QFont font = QApplication::font();
    font.setPixelSize(QFontInfo(font).pixelSize() - 1);
    return font;
}

} // namespace

VXStatusBarItem::VXStatusBarItem(qint64 tag) : tag_(tag)
{
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
}

void VXStatusBarItem::setStatus(Status status)
{
    status_ = status;
    update();
}

void VXStatusBarItem::setTitle(const QString &title)
{
    setText(title);
    setAccessibleName(title);
    layOutBar();
}

void VXStatusBarItem::setPresent(bool isPresent)
{
    isPresent_ = isPresent;
    layOutBar();
}

void VXStatusBarItem::layOutBar()
{
    if (auto *bar = dynamic_cast<VXStatusBar *>(parentWidget()))
        bar->layoutCells();
}

QSize VXStatusBarItem::sizeHint() const
{
    const QFontMetrics metrics(smallerFont());
    return {titleOffset + metrics.horizontalAdvance(text()) + 2 * capsule, metrics.height() + 2};
}

void VXStatusBarItem::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const bool isPointedAt = underMouse() && isActiveWindow() && !QApplication::mouseButtons();
    if (isEnabled() && (isDown() || isPointedAt || hasFocus())) {
        QColor accent = palette().color(QPalette::Highlight);
        accent.setAlphaF(0.5);
        painter.setPen(accent);
        accent.setAlphaF(0.15F);
        painter.setBrush(accent);
        const double tall = sizeHint().height() - 1;
        painter.drawRoundedRect(QRectF(0.5, (height() - sizeHint().height()) / 2 + 0.5, width() - 1, tall),
                                tall / 2, tall / 2);
    }
    painter.drawPixmap(capsule, (height() - lightSize) / 2,
                       VXStatusBar::imageForStatusBarItemStatus(status_, devicePixelRatioF()));
    painter.setFont(smallerFont());
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(rect().adjusted(capsule + titleOffset, 0, 0, 0), Qt::AlignVCenter, text());
}

VXStatusBar::VXStatusBar(QWidget *parent) : QWidget(parent), overflowButton_(new QToolButton(this))
{
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    overflowButton_->setIcon(Look::listIcon("status_overflow"));
    overflowButton_->setAutoRaise(true);
    overflowButton_->setAccessibleName(localized("More"));
    overflowButton_->hide();
    auto *menu = new QMenu(overflowButton_);
    connect(menu, &QMenu::aboutToShow, this, &VXStatusBar::fillOverflowMenu);
    connect(overflowButton_, &QToolButton::clicked, menu,
            [this, menu] { menu->popup(overflowButton_->mapToGlobal(QPoint())); });
}

void VXStatusBar::addStatusBarItem(VXStatusBarItem *item)
{
    if (item)
        item->setParent(this);
    items_.push_back(item);
    layoutCells();
}

VXStatusBarItem *VXStatusBar::itemWithTag(qint64 tag) const
{
    const auto found = std::ranges::find_if(items_, [=](auto *item) { return item && item->tag() == tag; });
    return found == items_.end() ? nullptr : *found;
}

QPixmap VXStatusBar::imageForStatusBarItemStatus(VXStatusBarItem::Status status, qreal scale)
{
    constexpr const char *fills[] = {nullptr, "Status/Red", "Status/Yellow", "Status/Green", "Status/Blue"};
    QPixmap light(QSize(lightSize, lightSize) * scale);
    light.setDevicePixelRatio(scale);
    light.fill(Qt::transparent);
    QPainter painter(&light);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Look::color("Status/Ring"));
    if (fills[status])
        painter.setBrush(Look::color(fills[status]));
    painter.drawEllipse(QRectF(1, 1, lightSize - 2, lightSize - 2));
    return light;
}

QSize VXStatusBar::sizeHint() const { return {0, std::max(26, QFontMetrics(smallerFont()).height() + 8)}; }

bool VXStatusBar::event(QEvent *event)
{
    if (event->type() == QEvent::Resize || event->type() == QEvent::FontChange)
        layoutCells();
    if (event->type() == QEvent::WindowActivate || event->type() == QEvent::WindowDeactivate)
        update(); // Qt does so only where their colours differ
    return QWidget::event(event);
}

void VXStatusBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (!isActiveWindow()) {
        QColor blend = Look::color("VXStatusBar/InactiveBlend");
        blend.setAlphaF(0.15F);
        painter.fillRect(rect(), blend);
    }
    painter.fillRect(0, 0, width(), 1, Look::color("VXStatusBar/Border"));
}

void VXStatusBar::layoutCells()
{
    std::vector<VXStatusBarItem *> shown = items_;
    std::erase_if(shown, [](auto *item) { return item && !item->isPresent(); });
    const auto roomLeft = [&] {
        int room = width() - 2 * edge + gap;
        for (const VXStatusBarItem *item : shown)
            room -= item ? widthOf(*item) + gap : 0;
        return room;
    };

    const bool overflows = roomLeft() < 0;
    const int buttonWidth = overflows ? overflowButton_->sizeHint().width() : 0;
    overflow_.clear();
    while (!shown.empty() && roomLeft() < buttonWidth) {
        overflow_.insert(overflow_.begin(), shown.back());
        shown.pop_back();
    }
    overflowButton_->setGeometry(width() - buttonWidth, 1, buttonWidth, height() - 1);
    overflowButton_->setVisible(overflows);

    int room = roomLeft() - buttonWidth;
    auto spaces = std::ranges::count(shown, nullptr);
    int x = edge;
    for (VXStatusBarItem *item : shown) {
        if (item) {
            item->setGeometry(x - capsule, 1, item->sizeHint().width(), height() - 1);
            x += widthOf(*item) + gap;
        } else {
            const int share = qRound(double(room) / double(spaces--));
            room -= share;
            x += share;
        }
    }
    for (VXStatusBarItem *item : items_) {
        if (item)
            item->setVisible(std::ranges::count(shown, item));
    }
}

void VXStatusBar::fillOverflowMenu()
{
    auto *menu = overflowButton_->findChild<QMenu *>();
    menu->clear();
    for (VXStatusBarItem *item : overflow_) {
        if (item)
            menu->addAction(imageForStatusBarItemStatus(item->status(), devicePixelRatioF()),
                            Widgets::menuText(item->text()), item, &QAbstractButton::click);
        else if (!menu->isEmpty())
            menu->addSeparator();
    }
}
