#pragma once

#include "Platform/Notifications.h"
#include "Platform/Timer.h"

#include <QObject>
#include <QPointer>

class QWidget;

/// Xfce gives the keyboard also to a tool window that is rolled up, and no key arrives there. So the main
/// window gets it, until the other is open again.
class RolledUpWindows : public QObject
{
public:
    RolledUpWindows();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void leaveSoon();

    Platform::Timer timer_;
    QPointer<QWidget> left_; ///< it had the keyboard, and no key or click has come since
    Platform::Observations observations_;
};
