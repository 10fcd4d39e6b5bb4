#include "Kit/Widgets.h"

#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Platform/TextFormat.h"

#include <QDialog>
#include <QDialogButtonBox>

namespace Widgets
{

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

QWidget *dialogButtons(QDialog &dialog, const QString &accept, const QString &reject)
{
    // If it were the dialog's child already, Tab would come to it before the fields above it.
    auto *box = new QDialogButtonBox;
    QPushButton *first = button(accept, [&dialog] { dialog.accept(); });
    box->addButton(first, QDialogButtonBox::AcceptRole);
    first->setDefault(true);
    if (!reject.isEmpty())
        box->addButton(button(reject, [&dialog] { dialog.reject(); }), QDialogButtonBox::RejectRole);
    return box;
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
    constexpr qsizetype mostCharacters = 2000;
    return text.isEmpty()
               ? text
               : Qt::convertFromPlainText(Platform::shortened(text, mostCharacters), Qt::WhiteSpaceNormal);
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
