#include "Kit/Widgets.h"

#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Platform/TextFormat.h"

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QRadioButton>

namespace Widgets
{

/// With some desktops' themes Return presses whatever button has the keyboard. At a check box or radio button
/// it is meant for the dialog.
class ReturnFilter : public QObject
{
    bool eventFilter(QObject *, QEvent *event) override
    {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
        const bool isReturn = key == Qt::Key_Return || key == Qt::Key_Enter;
        if (isReturn)
            event->ignore();
        return isReturn;
    }
};

void prepareButton(QAbstractButton &button, const QString &title, const Action &action,
                   const QString &toolTip)
{
    button.setText(title);
    button.setAccessibleName(title);
    button.setToolTip(toolTip);
    button.setFocusPolicy(Qt::TabFocus);
    button.setMinimumHeight(Layout::rowHeight);
    if (auto *push = qobject_cast<QPushButton *>(&button))
        push->setAutoDefault(false);
    static auto &filter = *new ReturnFilter;
    if (qobject_cast<QCheckBox *>(&button) || qobject_cast<QRadioButton *>(&button))
        button.installEventFilter(&filter);
    if (action)
        QObject::connect(&button, &QAbstractButton::clicked, &button, action);
}

QToolButton *toolButton(const QString &icon, const QString &name, const Action &action,
                        const QString &toolTip)
{
    auto *made = button<QToolButton>(name, action, toolTip);
    made->setIcon(Look::toolIcon(icon));
    made->setIconSize({20, 20});
    made->setAutoRaise(true);
    return made;
}

QWidget *dialogButtons(QPushButton *accept, QPushButton *reject)
{
    accept->setDefault(true);
    // Where it comes last, Qt's own box would have Tab leave it out.
    const int order = accept->style()->styleHint(QStyle::SH_DialogButtonLayout);
    const bool comesLast = order == QDialogButtonBox::GnomeLayout || order == QDialogButtonBox::MacLayout;
    using namespace Layout;
    return widgetOf(comesLast ? row({stretch, reject, accept}) : row({stretch, accept, reject}));
}

QWidget *dialogButtons(QDialog &dialog, const QString &accept, const QString &reject)
{
    return dialogButtons(button(accept, [&dialog] { dialog.accept(); }),
                         button(reject, [&dialog] { dialog.reject(); }));
}

void setName(QWidget &widget, const QString &name)
{
    widget.setAccessibleName(name);
    widget.setAccessibleDescription(name);
}

QString menuText(const QString &text) { return '&' + QString(text).replace('&', "&&"); }

bool takesText(const QWidget &widget)
{
    return widget.property("readOnly") == false || widget.property("editable") == true;
}

QWidgetList tabStopsIn(QWidget &room)
{
    QWidgetList stops;
    for (QWidget *each = room.nextInFocusChain(); each != &room; each = each->nextInFocusChain()) {
        const bool isStop = each->focusPolicy() & Qt::TabFocus && !each->focusProxy() && each->isEnabled() &&
                            each->isVisibleTo(&room);
        if (room.isAncestorOf(each) && (isStop || each == QApplication::focusWidget()))
            stops << each;
    }
    return stops;
}

QLabel *label(const QString &text)
{
    auto *made = new QLabel;
    made->setTextFormat(Qt::PlainText);
    made->setWordWrap(true);
    made->setMinimumWidth(1); // a long word must not widen the window
    made->setText(text);
    return made;
}

QString toolTip(const QString &text)
{
    constexpr qsizetype mostCharacters = 2000, longestLine = 80;
    if (text.isEmpty())
        return text;
    const QString shown = Platform::shortened(text, mostCharacters).replace('\r', '\n').replace('\t', "    ");
    const bool isNarrow = std::ranges::all_of(shown.split('\n'),
                                              [](const QString &line) { return line.size() <= longestLine; });
    return QString("<div style='white-space: %1'>%2</div>")
        .arg(isNarrow ? "pre" : "pre-wrap", shown.toHtmlEscaped());
}

QLabel *heading(const QString &text)
{
    QLabel *made = label(text);
    QFont bold;
    bold.setBold(true);
    made->setFont(bold);
    return made;
}

} // namespace Widgets
