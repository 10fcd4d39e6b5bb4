#pragma once

#include "Platform/Notifications.h"

#include <QWidget>

class QLabel;
class QProgressBar;

/// The logo, the name and the version. Goes away with Escape, and when another window becomes active.
class GXAboutWindow : public QWidget
{
public:
    explicit GXAboutWindow(QWidget *mainWindow);

    /// Stays where the user has put it, as long as that is on the main window's screen.
    void present();

private:
    void followKeyboard(const QWindow *owner);

    bool hadKeyboard_ = false;
    Platform::Observations activity_;
};

/// The same with the steps of the start. It appears only when the start takes long enough to wonder.
class SplashWindow : public QWidget
{
public:
    SplashWindow();

    /// To be called where it does no harm that the main loop runs: a new window needs that to appear.
    void appearIfLate(double secondsToCome = 0);

private:
    void startupStepDidChange(const QVariantMap &step);

    qint64 start_;
    QLabel *step_;
    QProgressBar *progress_;
    Platform::Observations observations_;
};
