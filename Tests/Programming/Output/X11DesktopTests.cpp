#include "Output/Driver/MasterDriverInterface.h"
#include "Support/Programming.h"

#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Timer.h"

#include "Support/XServer.h"

#include <QCoreApplication>

#include <gtest/gtest.h>

#include <csignal>

using namespace Platform;

namespace
{

/// A window with a text field. It tells when it has the keyboard, and then each line that is typed into it.
constexpr char textField[] = R"(
fconfigure stdout -encoding utf-8 -buffering line
entry .field
pack .field
bind .field <FocusIn> { puts ready }
bind .field <Return> { puts [.field get]; .field delete 0 end }
focus -force .field
)";

struct X11DesktopTest : testing::Test {
    int argc = 0;
    QCoreApplication application{argc, nullptr};
    XServer server;
    QProcess program;

    void SetUp() override
    {
        ASSERT_TRUE(server.isRunning());
        program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        program.start("wish");
        program.write(textField);
    }
    void TearDown() override
    {
        program.kill();
        program.waitForFinished();
    }

    QString nextLine()
    {
        while (!program.canReadLine() && program.waitForReadyRead(10000)) {
        }
        return QString::fromUtf8(program.readLine().trimmed());
    }
};

/// Runs the machine's loop until the driver is connected.
void connectDriver()
{
    auto &driver = MasterDriverInterface::sharedInterface();
    Observations observations;
    observations.observe(MasterDriverInterfaceConnectedNotification,
                         [](const Notification &) { Machine::current().mainLoop().stop(); });
    Machine::current().mainLoop().run();
    driver.startVirtualNubs();
}

TEST_F(X11DesktopTest, TypedTextArrivesInAProgram)
{
    const struct {
        QStringList layout;
        QString text;
    } cases[] = {
        {{"us"}, "Hello, World! {[1+2=3]} \\~"},
        {{"us", "intl"}, "Café à l'hôtel, señor: \"ü\" ~ €"},
        {{"de"}, "Größe @ [100 €] ^ é"},
    };
    ASSERT_EQ(nextLine(), "ready");
    LinuxMachine machine;
    connectDriver();
    for (const auto &each : cases) {
        ASSERT_EQ(QProcess::execute("setxkbmap", each.layout), 0);
        Timer timer;
        timer.startOnce(now() + 0.5, [&] { machine.mainLoop().stop(); });
        machine.mainLoop().run();
        Programming programming(
            {{"key", "TestSource"}, {"text", "Keyboard String", {{"True Text", each.text + "\n"}}}},
            {"key>text"});
        programming.send("key", 1);
        EXPECT_EQ(nextLine(), each.text);
    }
}

} // namespace
