#include "Editor/Shared/WorkingPlace.h"

#include "Editor/Shared/Docks.h"

#include <QApplication>
#include <QMenuBar>
#include <QPointer>
#include <QStatusBar>

/// In a dock that has the focus itself nothing is chosen.
static bool isPassedThrough(const QWidget &focus)
{
    if (dynamic_cast<const Dock *>(&focus))
        return true;
    for (const QWidget *each = &focus; each; each = each->parentWidget())
        if (qobject_cast<const QMenuBar *>(each) || qobject_cast<const QMenu *>(each) ||
            qobject_cast<const QStatusBar *>(each) || dynamic_cast<const PaletteDock *>(each))
            return true;
    return false;
}

QWidget *WorkingPlace::widget()
{
    static auto &last = *new QPointer<QWidget>;
    const auto follow = [](QWidget *, QWidget *focus) {
        if (focus && !isPassedThrough(*focus))
            last = focus;
    };
    static const auto connection [[maybe_unused]] =
        QObject::connect(qApp, &QApplication::focusChanged, qApp, follow);
    follow(nullptr, QApplication::focusWidget());
    return last && last->isVisible() ? last.data() : QApplication::activeWindow();
}
