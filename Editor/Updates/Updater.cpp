#include "Editor/Updates/Updater.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/Localizers.h"
#include "Editor/Shared/Addresses.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/UpdateSchedule.h"
#include "Platform/Launcher.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"

#include <QMessageBox>
#include <QtNetwork/QHostAddress>
#include <QtNetwork/QNetworkReply>

using namespace Platform;

namespace
{

constexpr double secondsAfterStart = 10; ///< also after sleep, when the network is not back at once
constexpr double secondsForFeed = 30;
constexpr qint64 mostBytes = 4 << 20;

bool isSecure(const QUrl &address)
{
    return address.isValid() && address.scheme() == "https" && !address.host().isEmpty();
}

bool isOnThisComputer(const QUrl &address)
{
    return address.scheme() == "http" &&
           (address.host() == "localhost" || QHostAddress(address.host()).isLoopback());
}

QString notSecure(const QUrl &address)
{
    return localized("This address is not secure (https): %@", address.toDisplayString());
}

} // namespace

Updater::Updater(QWidget *mainWindow) : QObject(mainWindow), notBefore_(now() + secondsAfterStart)
{
    const auto checkForUser = [this] {
        wasAsked_ = true;
        if (!reply_)
            check();
    };
    const auto state = [this] {
        const bool hasFeed = !Addresses::updateFeed().isEmpty();
        return CommandState{.enabled = hasFeed && !wasAsked_, .visible = hasFeed};
    };
    Commands::offer(nullptr, {{Command::CheckForUpdates, checkForUser, state}});
    observations_.observe(PrefsControllerPrefsChanged, [this](const Notification &) { schedule(); });
    // Timers stand still while the computer sleeps.
    observations_.observe(Session::asleepChanged, [this](const Notification &) {
        notBefore_ = std::max(notBefore_, now() + secondsAfterStart);
        schedule();
    });
    schedule();
}

Updater::~Updater()
{
    Commands::withdraw({Command::CheckForUpdates});
    dropReply();
}

void Updater::schedule()
{
    if (reply_)
        return;
    if (Addresses::updateFeed().isEmpty() || !UpdateSchedule::checksAutomatically())
        return timer_.invalidate();
    Moment due = notBefore_;
    // A check in the future was made while the clock was wrong.
    if (const QDateTime last = UpdateSchedule::lastCheck(); last.isValid() && momentOf(last) <= now() + 1)
        due = std::max(due, momentOf(last) + UpdateSchedule::interval());
    timer_.startOnce(due, [this] { check(); });
}

void Updater::check()
{
    const QUrl feed = Addresses::updateFeed();
    if (!isSecure(feed) && !isOnThisComputer(feed))
        return finish(notSecure(feed));
    if (!network_)
        network_ = new QNetworkAccessManager(this);
    QNetworkRequest request(feed);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::UserVerifiedRedirectPolicy);
    reply_ = network_->get(request);
    connect(reply_, &QNetworkReply::redirected, this, [=, this](const QUrl &next) {
        if (isSecure(next) || (isOnThisComputer(next) && isOnThisComputer(feed)))
            Q_EMIT reply_->redirectAllowed();
        else
            finish(notSecure(next));
    });
    connect(reply_, &QNetworkReply::readyRead, this, [this] {
        if (reply_->bytesAvailable() > mostBytes)
            finish(localized("The list of updates is too long."));
    });
    connect(reply_, &QNetworkReply::finished, this,
            [this] { finish(reply_->error() ? reply_->errorString() : QString()); });
    timer_.startOnce(
        now() + secondsForFeed, [this] { finish(localized("The server took too long to answer.")); },
        WhileModal::Fire);
}

void Updater::dropReply()
{
    if (QNetworkReply *reply = std::exchange(reply_, nullptr)) {
        reply->disconnect(this);
        // Not from within its own signals, after which it goes on to use what an abort takes away.
        QMetaObject::invokeMethod(reply, &QNetworkReply::abort, Qt::QueuedConnection);
        reply->deleteLater();
    }
}

void Updater::finish(const QString &failure)
{
    const auto items = failure.isEmpty() ? UpdateFeed::itemsIn(reply_->readAll()) : std::nullopt;
    dropReply();
    // A check that failed does not count, and is tried again long before the next is due.
    notBefore_ = now() + UpdateSchedule::hour;
    if (items)
        UserDefaults::setValue(UpdateSchedule::lastCheckKey, dateTimeOf(now()));
    schedule();

    const VXVersionNumber running = VXVersionNumber::versionNumberFromMainBundle();
    if (!items) {
        const QString reason = failure.isEmpty() ? localized("The list of updates is damaged.") : failure;
        logFailed("checkForUpdates", reason);
        if (wasAsked_)
            tell(localized("Gantrix could not check for updates."), reason).setIcon(QMessageBox::Warning);
    } else if (const auto best = bestValidUpdate(*items, running);
               best && VXVersionNumber(best->version) > running) {
        offer(*best);
    } else if (wasAsked_) {
        tell(localized("Gantrix is up to date."), localized("You have version %@.", running.stringValue()));
    }
    wasAsked_ = false;
    Commands::statesChanged();
    if (alert_)
        alert_->show();
}

void Updater::offer(const UpdateFeed::Item &update)
{
    const QUrl address = update.address;
    const QString yours =
        localized("You have version %@.", VXVersionNumber::versionNumberFromMainBundle().stringValue());
    QMessageBox &alert =
        tell(localized("Gantrix %@ is available.", VXVersionNumber(update.version).stringValue()),
             yours + "\n\n" +
                 (isSecure(address)   ? address.toDisplayString()
                  : address.isEmpty() ? QString()
                                      : notSecure(address)));
    if (!isSecure(address))
        return;
    QPushButton *open = alert.addButton(localized("Open in Browser"), QMessageBox::AcceptRole);
    alert.addButton(localized("Not Now"), QMessageBox::RejectRole);
    connect(open, &QPushButton::clicked, this, [address] {
        if (!Machine::current().launcher().open(address))
            showAlert(localized("No application was found to open this:"), address.toDisplayString());
    });
}

/// One that comes by itself leaves the keyboard where it is, since the user may be typing.
QMessageBox &Updater::tell(const QString &message, const QString &information)
{
    delete alert_;
    alert_ = makeAlert(message, information, static_cast<QWidget *>(parent()));
    alert_->setIcon(QMessageBox::Information);
    alert_->setWindowModality(Qt::NonModal);
    alert_->setAttribute(Qt::WA_ShowWithoutActivating, !wasAsked_);
    return *alert_;
}
