#include "Editor/Shared/ToolTips.h"

#include "Basics/CorvanePrefs.h"

#include <QApplication>
#include <QWidget>

static constexpr auto exemptProperty = "keepsToolTips";

ToolTipFilter::ToolTipFilter() { qApp->installEventFilter(this); }

void ToolTipFilter::exempt(QWidget &widget) { widget.setProperty(exemptProperty, true); }

bool ToolTipFilter::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::ToolTip || !watched->isWidgetType() ||
        CorvanePrefs::sharedPrefs().toolTipGUIElements)
        return false;
    for (const QObject *each = watched; each; each = each->parent())
        if (each->property(exemptProperty).toBool())
            return false;
    return true;
}
