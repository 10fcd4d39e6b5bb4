#include "Editor/Shared/ToolTips.h"

#include "Basics/CorvanePrefs.h"
#include "Kit/Widgets.h"

#include <QApplication>
#include <QHelpEvent>
#include <QTabBar>
#include <QToolTip>

static constexpr auto exemptProperty = "keepsToolTips";

ToolTipFilter::ToolTipFilter() { qApp->installEventFilter(this); }

void ToolTipFilter::exempt(QWidget &widget) { widget.setProperty(exemptProperty, true); }

bool ToolTipFilter::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWidgetType())
        return false;
    if (event->type() == QEvent::Show && static_cast<QWidget *>(watched)->isWindow())
        static_cast<QWidget *>(watched)->setAttribute(Qt::WA_AlwaysShowToolTips);
    if (event->type() != QEvent::ToolTip)
        return false;
    if (!QApplication::activeWindow())
        return true;
    if (CorvanePrefs::sharedPrefs().toolTipGUIElements) {
        const auto &help = *static_cast<QHelpEvent *>(event);
        const auto *tabs = qobject_cast<QTabBar *>(watched);
        if (tabs) // of docks: Qt would take the name of a page for markup
            QToolTip::showText(
                help.globalPos(),
                Widgets::toolTip(tabs->tabToolTip(tabs->tabAt(help.pos())).replace("&&", "&")));
        return tabs;
    }
    for (const QObject *each = watched; each; each = each->parent())
        if (each->property(exemptProperty).toBool())
            return false;
    return true;
}
