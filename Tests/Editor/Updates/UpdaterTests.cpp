#include "Basics/CorvanePrefs.h"
#include "Editor/Application/MenuBar.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/UpdateSchedule.h"
#include "Editor/Updates/Updater.h"
#include "Platform/Bundle.h"
#include "Platform/Log.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QMessageBox>
#include <QToolButton>
#include <QtNetwork/QTcpServer>
#include <QtNetwork/QTcpSocket>

#include <gmock/gmock.h>

using namespace Platform;
using testing::HasSubstr;

namespace
{

QByteArray item(const QByteArray &version, const QByteArray &more = {}, const QByteArray &scheme = "https")
{
    return "<item><enclosure url='" + scheme + "://example.org/" + version + "' feed:version='" + version +
           "'/>" + more + "</item>";
}

QByteArray feed(const QByteArray &items)
{
    return "<rss><channel><title>News</title>" + items + "</channel></rss>";
}

const QByteArray found = "HTTP/1.0 200 OK\r\n\r\n";

class Updates : public testing::Test
{
protected:
    Updates()
    {
        Bundle::setVersion("4.5.0");
        server.listen(QHostAddress::LocalHost);
        QObject::connect(&server, &QTcpServer::newConnection, [this] {
            QTcpSocket *socket = server.nextPendingConnection();
            QObject::connect(
                socket, &QTcpSocket::readyRead, socket, [=, this] { ++requests, serve(*socket); },
                Qt::SingleShotConnection);
        });
        start(QString("http://127.0.0.1:%1/feed").arg(server.serverPort()));
    }

    void start(const QString &address)
    {
        UserDefaults::start("editor", {"-UpdateFeedURL", address});
        mainWindow.emplace().show();
        new Updater(&*mainWindow);
    }
    void answer(const QByteArray &response)
    {
        serve = [response](QTcpSocket &socket) {
            socket.write(response);
            socket.disconnectFromHost();
        };
    }
    static bool waitFor(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, 40'000); }
    QMessageBox *alert() { return mainWindow->findChild<QMessageBox *>(); }
    std::string told()
    {
        return waitFor([&] { return alert(); }) && alert()->isVisible()
                   ? (alert()->text() + ' ' + alert()->informativeText()).toStdString()
                   : "";
    }
    std::string check()
    {
        delete alert();
        EXPECT_TRUE(Commands::perform(Command::CheckForUpdates, &*mainWindow));
        return told();
    }

    QTcpServer server;
    std::function<void(QTcpSocket &)> serve;
    int requests = 0;
    std::optional<QWidget> mainWindow;
};

} // namespace

TEST_F(Updates, offerTheHighestThatFitsAndOpenItsAddress)
{
    answer(found + feed(item("4.9") + item("7", "<vx:arch>ppc</vx:arch>") +
                        item("6", "<vx:minversion>4.5.1</vx:minversion>") +
                        item("4.10", "<vx:arch>ppc x86_64</vx:arch><vx:minversion>4.5</vx:minversion>") +
                        item("5", "<vx:minsystemversion>99</vx:minsystemversion>")));
    EXPECT_THAT(check(), HasSubstr("Gantrix 4.10 is available."));
    EXPECT_EQ(testMachine().desktop().takeEvents(), QStringList());
    named<QPushButton>(*alert(), "Open in Browser").click();
    EXPECT_EQ(testMachine().desktop().takeEvents(), QStringList{"0.000 open https://example.org/4.10"});
    EXPECT_EQ(UpdateSchedule::lastCheck(), dateTimeOf(now()));

    answer(found + feed("<item><link>https://example.org/news</link><version>4.6</version></item>"));
    EXPECT_THAT(check(), HasSubstr("https://example.org/news"));
    answer(found + feed(item("4.5") + item("4.4")));
    EXPECT_THAT(check(), HasSubstr("up to date"));
    for (const char *scheme : {"http", "file"}) {
        answer(found + feed(item("4.6", {}, scheme)));
        EXPECT_THAT(check(), HasSubstr("not secure"));
        EXPECT_FALSE(findNamed(*alert(), "Open in Browser"));
    }
}

TEST_F(Updates, tellWhyAFeedCannotBeRead)
{
    const std::pair<QByteArray, const char *> cases[] = {
        {found + feed(item("5")).chopped(3), "damaged"},
        {found + "<html>Log in to this network</html>", "damaged"},
        {found, "damaged"},
        {"HTTP/1.0 404 Not Found\r\n\r\n" + feed(item("5")), "Not Found"},
        {"HTTP/1.0 302 Found\r\nLocation: http://example.org/feed\r\n\r\n", "not secure"},
    };
    for (const auto &[response, reason] : cases) {
        answer(response);
        EXPECT_THAT(check(), testing::AllOf(HasSubstr("could not check"), HasSubstr(reason)));
    }

    serve = [](QTcpSocket &socket) {
        QObject::connect(&socket, &QTcpSocket::bytesWritten,
                         [&socket] { socket.write(item("5").repeated(1000)); });
        socket.write(found + "<rss>");
    };
    EXPECT_THAT(check(), HasSubstr("is too long"));

    serve = [](QTcpSocket &) { testMachine().advance(31); };
    EXPECT_THAT(check(), HasSubstr("took too long"));

    for (const char *address :
         {"http://example.org/feed", "http://127.0.0.1.example.org/", "file:///etc/passwd"}) {
        start(address);
        EXPECT_THAT(check(), HasSubstr("not secure"));
    }
    EXPECT_FALSE(UpdateSchedule::lastCheck().isValid());
}

TEST_F(Updates, areSoughtAtTheUsersIntervalAndInSilence)
{
    const auto checksAfter = [&](double seconds) {
        const QDateTime before = UpdateSchedule::lastCheck();
        testMachine().advance(seconds);
        return waitFor([&] { return UpdateSchedule::lastCheck() != before; });
    };
    answer(found + feed(item("4.5")));
    ASSERT_TRUE(checksAfter(11));
    EXPECT_FALSE(alert());

    // One that began in these times would have failed by their end, and said so in the log.
    const LogCapture log;
    testMachine().advance(UpdateSchedule::week - 5);
    ASSERT_TRUE(checksAfter(10));
    UserDefaults::setValue(UpdateSchedule::checksAutomaticallyKey, false);
    post(PrefsControllerPrefsChanged);
    testMachine().advance(UpdateSchedule::month);
    EXPECT_EQ(log.messages(), QStringList());

    answer(found);
    UserDefaults::setValue(UpdateSchedule::checksAutomaticallyKey, true);
    post(PrefsControllerPrefsChanged);
    testMachine().advance(1);
    ASSERT_TRUE(waitFor([&] { return !log.messages().isEmpty(); }));
    EXPECT_FALSE(alert());

    answer(found + feed(item("4.6")));
    ASSERT_TRUE(checksAfter(UpdateSchedule::hour + 1));
    EXPECT_THAT(told(), HasSubstr("4.6 is available"));
    EXPECT_EQ(requests, 4);
}

TEST_F(Updates, followAFeedThatHasMoved)
{
    serve = [this](QTcpSocket &socket) {
        socket.write(requests == 1 ? "HTTP/1.1 302 Found\r\nLocation: /new\r\nConnection: "
                                     "close\r\nContent-Length: 5\r\n\r\nMoved"
                                   : found + feed(item("5")));
        socket.disconnectFromHost();
    };
    EXPECT_THAT(check(), HasSubstr("Gantrix 5"));
}

TEST_F(Updates, haveNoButtonWithoutAFeed)
{
    for (const QString address : {"https://example.org/feed", ""}) {
        mainWindow.reset();
        const std::unique_ptr<QWidget> early(makeToolButtons());
        start(address);
        const std::unique_ptr<QWidget> late(makeToolButtons());
        QApplication::processEvents();
        EXPECT_EQ(named<QToolButton>(*early, "Update").isHidden(), address.isEmpty());
        EXPECT_EQ(named<QToolButton>(*late, "Update").isHidden(), address.isEmpty());
    }
}
