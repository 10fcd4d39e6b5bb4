#pragma once

#include "Editor/Updates/UpdateFeed.h"
#include "Platform/Notifications.h"
#include "Platform/Timer.h"

#include <QPointer>

class QMessageBox;
class QNetworkAccessManager;
class QNetworkReply;

/// Reads the feed of updates, on command and at the user's interval, and offers a newer version's address to
/// the browser. It downloads and runs nothing. It goes with the main window.
class Updater : public QObject
{
public:
    explicit Updater(QWidget *mainWindow);
    ~Updater() override;

private:
    void schedule();
    void check();
    void finish(const QString &failure);
    void dropReply();
    void offer(const UpdateFeed::Item &update);
    QMessageBox &tell(const QString &message, const QString &information);

    QNetworkAccessManager *network_ = nullptr; ///< from the first check on
    QNetworkReply *reply_ = nullptr;
    bool wasAsked_ = false; ///< a check that nobody asked for is silent unless it finds something
    Platform::Moment notBefore_;
    Platform::Timer timer_; ///< for the next check, or for the end of patience with this one
    QPointer<QMessageBox> alert_;
    Platform::Observations observations_;
};
