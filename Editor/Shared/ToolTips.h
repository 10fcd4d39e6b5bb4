#pragma once

#include <QObject>

/// While it lives, no control shows its tool tip unless the user's settings want those of the editor's own
/// controls. So controls simply have theirs, in all windows while one of them has the keyboard.
class ToolTipFilter : public QObject
{
public:
    ToolTipFilter();
    /// For a view whose tool tips are those of the programming, which has switches of its own.
    static void exempt(QWidget &widget);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
