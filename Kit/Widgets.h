#pragma once

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>
#include <QWheelEvent>

#include <functional>

class QDialog;

/// Buttons and labels as all windows have them. A button has its title as its accessible name, and a click on
/// it leaves the keyboard where it is, so that a key meant for a field or a capture presses no button.
namespace Widgets
{

using Action = std::function<void()>;

void prepareButton(QAbstractButton &button, const QString &title, const Action &action,
                   const QString &toolTip);

template <class Button = QPushButton>
Button *button(const QString &title, const Action &action = {}, const QString &toolTip = {})
{
    auto *made = new Button;
    prepareButton(*made, title, action, toolTip);
    return made;
}
/// One without a frame that shows only the icon of that name.
QToolButton *toolButton(const QString &icon, const QString &name, const Action &action = {},
                        const QString &toolTip = {});
/// The default button and another, in the order of the user's desktop.
QWidget *dialogButtons(QPushButton *accept, QPushButton *reject);
QWidget *dialogButtons(QDialog &dialog, const QString &accept, const QString &reject);

/// Plain text that wraps: what comes from files and devices is never taken for markup.
QLabel *label(const QString &text = {});
QLabel *heading(const QString &text = {});
/// The same for tool tips, of which a long text would take minutes to lay out.
QString toolTip(const QString &text);

/// For screen readers. Of some controls Qt tells them the value in place of the name, but always the
/// description.
void setName(QWidget &widget, const QString &name);

/// For an item of a menu, to which its first letter then leads.
QString menuText(const QString &text);

/// Whether a caret blinks there while it has the focus.
bool takesText(const QWidget &widget);

/// What the Tab key comes to in that part of a window, in its order, and the widget with the focus.
QWidgetList tabStopsIn(QWidget &room);

/// The wheel scrolls the form; it must not change what happens to pass under the pointer.
template <class Widget>
class WithoutWheel : public Widget
{
    void wheelEvent(QWheelEvent *event) override { event->ignore(); }
};

} // namespace Widgets
