#include "Platform/Folders.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/LocalCalls.h"
#include "Platform/Log.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <thread>

using namespace Platform;

TEST(LocalCalls, AreAnsweredWhileTheProgramRuns)
{
    int argc = 0;
    QCoreApplication application(argc, nullptr);
    LinuxMachine machine;
    const QTemporaryDir folder(QDir::temp().filePath(QString(150, 'a'))); // longer than a socket's address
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

    // A place that can't be written, as on a disk that is read-only.
    const QString elsewhere = "/proc/socket";
    Folders::setRoot(folder.path());
    const LocalCallServer server(elsewhere, [](const QByteArray &) { return "from memory"; });
    std::thread caller([&] {
        EXPECT_EQ(callLocally(elsewhere, "question", 5), "from memory");
        machine.mainLoop().stop();
    });
    machine.mainLoop().run();
    caller.join();
}

TEST(LocalCalls, RudeCallersKeepNobodyWaiting)
{
    int argc = 0;
    QCoreApplication application(argc, nullptr);
    LinuxMachine machine;
    const QTemporaryDir folder;
    const QString path = folder.filePath("socket");
    int calls = 0, callsBeforeOtherWork = 0;
    const LocalCallServer server(path, [&](const QByteArray &) {
        if (++calls == 1)
            machine.mainLoop().callLater([&] { callsBeforeOtherWork = calls; });
        return "answer";
    });

    // Some never read the answer, the others never ask.
    sockaddr_un address{AF_UNIX, {}};
    qstrncpy(address.sun_path, qPrintable(path), sizeof(address.sun_path));
    std::vector<int> rude(600);
    for (size_t i = 0; i < rude.size(); ++i) {
        rude[i] = ::socket(AF_UNIX, SOCK_SEQPACKET, 0);
        ASSERT_EQ(::connect(rude[i], reinterpret_cast<sockaddr *>(&address), sizeof(address)), 0);
        if (i % 2)
            ::send(rude[i], "?", 1, 0);
    }
    std::thread caller([&] {
        EXPECT_EQ(callLocally(path, "question", 20), "answer");
        machine.mainLoop().stop();
    });
    machine.mainLoop().run();
    caller.join();
    EXPECT_EQ(calls, 301);
    EXPECT_LE(callsBeforeOtherWork, 2);
    char answer[8];
    EXPECT_EQ(::recv(rude[0], answer, sizeof(answer), MSG_DONTWAIT), 0) << "the silent ones are not kept";
    std::ranges::for_each(rude, ::close);
}
