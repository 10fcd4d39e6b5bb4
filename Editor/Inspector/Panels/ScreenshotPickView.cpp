#include "Editor/Inspector/Panels/ScreenshotPickView.h"

#include "Editor/Shared/Commands.h"
#include "Editor/Shared/CursorPicking.h"
#include "Kit/Widgets.h"
#include "Programming/Output/CursorElement.h"

#include <QApplication>
#include <QBoxLayout>
#include <QScopedValueRollback>

using namespace Platform;
using Forms::Values;

ScreenshotPickView::ScreenshotPickView(PropertiesController &controller, const Forms::Control &control)
    : ControlView(controller, control)
{
    auto *button = Widgets::button(localized("Screenshot Viewer"),
                                   [this] { Commands::perform(Command::ShowImageViewer, this); });
    layout_->addStretch();
    addMain(button, 0);
    button->setAccessibleName(button->text());
    observations_.observe(MainImageViewPointSelected,
                          [this](const Notification &pick) { absolutePointSelected(pick.info); });
    observations_.observe(MainImageViewCornerChanged, [this](const Notification &pick) { take(pick.info); });
}

int ScreenshotPickView::action() const
{
    return controller_.subject().valuesOfEach().back()["Action"].toInt();
}

void ScreenshotPickView::display(const QVariant &)
{
    setHidden(action() == CursorElement::Relative);
    const Values first = controller_.subject().valuesOfEach().front();
    const QVariantMap now{{CursorPropertiesControllerCorner, first["Corner"]},
                          {CursorPropertiesControllerXDistance, std::round(first["X Location"].toDouble())},
                          {CursorPropertiesControllerYDistance, std::round(first["Y Location"].toDouble())}};
    const QVariantMap before = std::exchange(told_, now);
    if (isTaking_)
        return;
    const auto tell = [&](const NotificationName &name, const QStringList &keys) {
        QVariantMap info;
        for (const QString &key : keys)
            info[key] = now[key];
        if (std::ranges::any_of(keys, [&](const QString &key) { return before[key] != now[key]; }))
            post(name, nullptr, info);
    };
    tell(CursorPropertiesControllerCornerChangedNotification, {CursorPropertiesControllerCorner});
    if (before.isEmpty() || action() == CursorElement::InWindow)
        tell(CursorPropertiesControllerDistanceChangedNotification,
             {CursorPropertiesControllerXDistance, CursorPropertiesControllerYDistance});
}

void ScreenshotPickView::absolutePointSelected(const QVariantMap &point)
{
    if (action() == CursorElement::Absolute) {
        Values values;
        for (const char *key : {"X Location", "Y Location", "MinimumX", "MinimumY", "MaximumX", "MaximumY"})
            values[key] = point[key];
        take(values);
    } else if (action() == CursorElement::InWindow) {
        take({{"X Location", point["X Location"].toDouble() - point["XOrigin"].toDouble()},
              {"Y Location", point["Y Location"].toDouble() - point["YOrigin"].toDouble()}});
    }
}

/// What is locked changes only where no inspector shows a selected block that takes a point.
void ScreenshotPickView::take(const Values &values)
{
    const auto showsSelection = [](const QWidget *each) {
        const auto *view = dynamic_cast<const ScreenshotPickView *>(each);
        return view && view->isVisible() &&
               std::ranges::is_permutation(view->controller_.elements(), Selection::current());
    };
    if (!controller_.isVisible() || // no block changes out of sight
        (!showsSelection(this) && std::ranges::any_of(QApplication::allWidgets(), showsSelection)))
        return;
    const QScopedValueRollback taking(isTaking_, true);
    controller_.write([&](const Values &) { return values; }, this);
}
