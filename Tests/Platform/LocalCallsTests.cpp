#include "Platform/Linux/LinuxMachine.h"
#include "Platform/LocalCalls.h"
#include "Platform/Log.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <thread>

using namespace Platform;

TEST(LocalCalls, AreAnsweredWhileTheProgramRuns)
{
    int argc = 0;
    QCoreApplication application(argc, nullptr);
    LinuxMachine machine;
    const QTemporaryDir folder;
    const QString path = folder.filePath("socket");
    const auto call = [&] { return callLocally(path, "question", 5).value_or("nobody"); };

    EXPECT_EQ(call(), "nobody");
    {
        const LocalCallServer server(path, [](const QByteArray &question) { return question + " answered"; });
        ASSERT_TRUE(server.isListening());
        EXPECT_EQ(QFile::permissions(path) & 0x77, QFile::Permissions());

        std::thread caller([&] {
            EXPECT_EQ(call(), "question answered");
            EXPECT_EQ(call(), "question answered");
            machine.mainLoop().stop();
        });
        machine.mainLoop().run();
        caller.join();
        EXPECT_EQ(callLocally(path, "nobody is in the loop", 0.01), std::nullopt);
    }
    EXPECT_EQ(call(), "nobody");

    const LogCapture log;
    EXPECT_FALSE(LocalCallServer(folder.filePath(QString(200, 'x')), {}).isListening());
    EXPECT_EQ(log.messages().size(), 1);
}
