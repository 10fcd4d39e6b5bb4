#include "Platform/FileActions.h"
#include "Platform/Folders.h"
#include "Platform/Launcher.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Log.h"
#include "Platform/ScriptComponent.h"
#include "Platform/Sounds.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QTemporaryDir>
#include <QThread>

#include <gtest/gtest.h>

#include <csignal>
#include <future>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Platform;

namespace
{

/// A desktop of its own, whose only programs write down how they were called.
class OtherProgramsTest : public testing::Test
{
protected:
    OtherProgramsTest()
    {
        for (const auto &[name, place] : {std::pair("PATH", "bin"),
                                          {"XDG_DATA_HOME", "own"},
                                          {"XDG_DATA_DIRS", "system"},
                                          {"XDG_CONFIG_HOME", "config"},
                                          {"XDG_CONFIG_DIRS", "config"}}) {
            before.insert(name, qgetenv(name));
            qputenv(name, folder.filePath(place).toUtf8());
        }
    }
    ~OtherProgramsTest() override
    {
        for (auto each = before.begin(); each != before.end(); ++each)
            qputenv(each.key(), *each);
    }

    QString write(const QString &name, const QString &text = {})
    {
        QFile file(folder.filePath(name));
        QDir().mkpath(QFileInfo(file).path());
        EXPECT_TRUE(file.open(QFile::WriteOnly) &&
                    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        file.write(text.toUtf8());
        return file.fileName();
    }
    QString install(const QString &program)
    {
        return write("bin/" + program, QString("#!/bin/sh\necho \"$(printf '%s|' %1 \"$@\")\" >%2\n")
                                           .arg(program, folder.filePath("called")));
    }
    QString entry(const QString &name, const QString &lines)
    {
        return write("system/applications/" + name + ".desktop",
                     "[Desktop Entry]\nType=Application\nName=A\n" + lines);
    }
    QString called()
    {
        QFile file(folder.filePath("called"));
        for (const QDeadlineTimer deadline(30'000);
             !QFileInfo(file.fileName()).size() && !deadline.hasExpired();)
            QThread::msleep(5);
        const QString call = file.open(QFile::ReadOnly) ? file.readAll().trimmed() : "";
        file.remove();
        return call;
    }

    int argc = 1;
    char arg0[5] = "test";
    char *argv[2] = {arg0, nullptr};
    QCoreApplication application{argc, argv};
    LinuxMachine machine;
    QTemporaryDir folder;
    QMap<QByteArray, QByteArray> before;
};

TEST_F(OtherProgramsTest, AScriptsLastLineIsItsResult)
{
    const QString file = write("a script", "#!/bin/sh\necho \"$0\"");
    const struct {
        ScriptComponent::Script script;
        QString outcome;
    } cases[] = {{{"#!/bin/sh\necho working; echo ' 42 '; echo"}, "0 42 "},
                 {{"#! /bin/sh -e\necho bad >&2; false; echo 1"}, "1  bad"},
                 {{"#!/bin/sh\n/usr/bin/seq 100000; read line; echo 7"}, "0 7 "},
                 {{"#!/bin/sh\n", file}, "0 " + file + " "},
                 // Without a terminal, for which it could wait for ever.
                 {{"#!/bin/sh\nread -r id name state parent group session rest </proc/$$/stat\n"
                   "echo $((session == $$))"},
                  "0 1 "},
                 {{"#!/bin/sh\necho 1; kill -9 $$"}, "-1  "},
                 {{"#!/nowhere"}, "127  "},
                 {{"echo 1"}, "-1  "}};
    // One that was ended has none, and the others run after it.
    machine.scripts().run({"#!/bin/sh\nexec /bin/sleep 1000"}, [](const auto &) { FAIL(); });
    machine.scripts().endAll();
    for (const auto &each : cases) {
        QString told;
        machine.scripts().run(each.script, [&](const ScriptComponent::Outcome &outcome) {
            told = formatted("%d %@ %@", outcome.errorNumber, outcome.result,
                             outcome.errorNumber == 1 ? outcome.errorMessage : "");
            machine.mainLoop().stop();
        });
        EXPECT_TRUE(told.isEmpty());
        machine.mainLoop().run();
        EXPECT_EQ(told, each.outcome);
    }
    // One that never ends does not keep the program from ending.
    machine.scripts().run({"#!/bin/sh\nexec /bin/sleep 1000"}, [](const auto &) { FAIL(); });
}

TEST_F(OtherProgramsTest, AScriptThatStillRunsEndsWithAllThatItHasStarted)
{
    const QString command = "/bin/sh -c 'echo $$ >" + folder.filePath("called") + "; exec /bin/sleep 1000'";
    for (const QString script : {"%1; :", "%1 & wait", "trap '' TERM; %1; :"}) {
        pid_t process = 0;
        {
            LinuxMachine other;
            other.scripts().run({"#!/bin/sh\n" + script.arg(command)}, [](const auto &) { FAIL(); });
            process = called().toInt();
        }
        ASSERT_GT(process, 0);
        const QDeadlineTimer deadline(30'000);
        while (::kill(process, 0) == 0 && !deadline.hasExpired())
            QThread::msleep(5);
        EXPECT_FALSE(deadline.hasExpired()) << qPrintable(script);
    }
}

/// People may have typed into it what is saved nowhere.
TEST_F(OtherProgramsTest, AProgramWithAWindowOutlivesTheMachineAndTheScriptDoesNot)
{
    const auto read = [this](const char *name) {
        QFile file(folder.filePath(name));
        return file.open(QFile::ReadOnly) ? file.readAll().trimmed() : QByteArray();
    };
    const auto comes = [](const auto &condition) {
        const QDeadlineTimer deadline(30'000);
        while (!condition() && !deadline.hasExpired())
            QThread::msleep(5);
        return !deadline.hasExpired();
    };
    // It needs a helper that has no window, and has a lot to say once we have ended.
    write("helper", "#!/bin/sh\necho 1 >is-open\nwhile [ ! -e close ]; do /bin/sleep 0.01; done");
    write("window", "#!/bin/sh\n/usr/bin/env -u LD_PRELOAD ./helper && "
                    "/usr/bin/seq 50000 && /usr/bin/seq 50000 >&2 && echo well >ended");
    for (const QString commands : {"WINDOW; exec /usr/bin/yes", "WINDOW & exec /usr/bin/yes"}) {
        SCOPED_TRACE(qPrintable(commands));
        for (const char *name : {"is-open", "script-id", "close", "ended"})
            QFile::remove(folder.filePath(name));
        {
            LinuxMachine other;
            other.scripts().run({"#!/bin/sh\ncd " + folder.path() + "\necho $$ >script-id\n" +
                                 QString(commands).replace("WINDOW", "LD_PRELOAD=libxcb.so.1 ./window")},
                                [](const auto &) { FAIL(); });
            ASSERT_TRUE(comes([&] { return !read("is-open").isEmpty(); }));
            QThread::msleep(1100);
        }
        EXPECT_TRUE(comes([&] { return ::kill(read("script-id").toInt(), 0) != 0; }));
        write("close");
        EXPECT_TRUE(comes([&] { return read("ended") == "well"; }));
    }
}

/// Such as one that presses a key again and again by xdotool: nobody else could end it.
TEST_F(OtherProgramsTest, AMacroThatCallsProgramsOfTheDesktopEndsWithTheMachine)
{
    write("call", "#!/bin/sh\necho $PPID >called\n/bin/sleep 0.2");
    for (const QString macro :
         {"exec /usr/bin/xargs -0 -n 1 /usr/bin/env LD_PRELOAD=libxcb.so.1 ./call </dev/zero",
          "/bin/bash -c 'while :; do LD_PRELOAD=libxcb.so.1 ./call; done'; :",
          "/bin/bash -c './call; while :; do /bin/true; done'; :"}) {
        pid_t process = 0;
        {
            LinuxMachine other;
            other.scripts().run({"#!/bin/sh\ncd " + folder.path() + '\n' + macro},
                                [](const auto &) { FAIL(); });
            process = called().toInt();
            QThread::msleep(300);
        }
        ASSERT_GT(process, 0);
        const QDeadlineTimer deadline(10'000);
        while (::kill(process, 0) == 0 && !deadline.hasExpired())
            QThread::msleep(5);
        EXPECT_FALSE(deadline.hasExpired()) << qPrintable(macro);
        QFile::remove(folder.filePath("called"));
    }
}

TEST_F(OtherProgramsTest, WhatAScriptLeavesRunningOutlivesTheMachine)
{
    const QString hasEnded = folder.filePath("end");
    // It says more than a pipe holds, once the script has ended and again when we have.
    const QString program = QString("say() { /usr/bin/seq 50000; /usr/bin/seq 50000 >&2; }; say; "
                                    "while [ ! -e %1 ]; do /bin/sleep 0.01; done; say; echo well >%2")
                                .arg(hasEnded, folder.filePath("called"));
    {
        LinuxMachine other;
        ScriptComponent::Outcome told;
        other.scripts().run({"#!/bin/sh\n(" + program + ") &\necho 1"}, [&](const auto &outcome) {
            told = outcome;
            other.mainLoop().stop();
        });
        other.mainLoop().run();
        EXPECT_EQ(told.errorNumber, 0);
    }
    write("end");
    EXPECT_EQ(called(), "well");
}

TEST_F(OtherProgramsTest, OpensWithTheDefaultOrTheChosenApplication)
{
    const QString program = install("app");
    const QString first = entry("a", "Exec=app first --url=%u 100%% %i\nMimeType=x-scheme-handler/web;");
    const QString second = entry("b", "Exec=app \"cat %f\"\nNoDisplay=true");
    entry("c", "Exec=app\nMimeType=x-scheme-handler/web;");
    write("config/mimeapps.list", "[Default Applications]\nx-scheme-handler/web=gone.desktop;b.desktop\n"
                                  "[Removed Associations]\nx-scheme-handler/web=c.desktop");
    const QUrl address("web://host/a b");
    EXPECT_EQ(machine.launcher().applicationsFor(address), QStringList({second, first}));

    const QString file = write("$(harm) %u.txt");
    const auto open = [&](const QUrl &resource, const QString &with = {}) {
        return machine.launcher().opening(resource, with)() ? called() : "failed";
    };
    EXPECT_EQ(open(address), "app|cat |web://host/a%20b|");
    EXPECT_EQ(open(QUrl::fromLocalFile(file), first), "app|first|--url=" + file + "|100%|");
    EXPECT_EQ(open(QUrl::fromLocalFile(file), program), "app|" + file + "|");
    EXPECT_EQ(open(QUrl::fromLocalFile(second)), "app|cat |");
    EXPECT_EQ(open(QUrl::fromLocalFile(program)), "app|");
    EXPECT_EQ(open(QUrl("other://host")), "failed");
    install("xdg-open");
    EXPECT_EQ(open(QUrl::fromLocalFile(file)), "xdg-open|" + file + "|");
    EXPECT_EQ(open(QUrl::fromLocalFile(file + "gone")), "failed");
}

/// The first ones are as Wine and Emacs write them.
TEST_F(OtherProgramsTest, ReadsCommandsAsMenusDo)
{
    install("app");
    const QString place = QFileInfo(write("a place/file")).path();
    const std::pair<QString, QString> cases[] = {
        {R"(/usr/bin/env WINEPREFIX="/a/.wine" app C:\\\\Start\\ Menu\\\\My\\ Game.lnk)",
         R"(C:\Start Menu\My Game.lnk|)"},
        {R"(/bin/sh -c "exec app --url=\\"\\${1:-none}\\" \\"\\$@\\"" sh %F)", "--url=none|"},
        {R"(app -c -a "" %F)", "-c|-a||"},
        {R"(app two\swords 'it is "one"'\ word)", R"(two|words|it is "one" word|)"},
        {"/bin/sh -c 'app \"$PWD\"'\nPath=" + place, place + '|'},
        {"app\nPath=/nowhere", ""},
        {"./app\nPath=" + folder.filePath("bin"), ""},
    };
    for (const auto &[command, words] : cases) {
        const QUrl file = QUrl::fromLocalFile(entry("a", "Exec=" + command));
        EXPECT_TRUE(machine.launcher().open(file));
        EXPECT_EQ(called(), "app|" + words);
    }
}

TEST_F(OtherProgramsTest, TheLogTellsOfAProgramThatCannotBeExecutedOrFindsNoOther)
{
    const QString log = folder.filePath("log");
    ASSERT_TRUE(sendLogTo(log, "start"));
    const auto logged = [&] {
        QFile file(log);
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    };
    write("bin/noisy", "#!/bin/sh\necho noise >&2; echo 1 >" + folder.filePath("called"));
    machine.launcher().opening(QUrl("web://host"), "noisy")();
    EXPECT_EQ(called(), "1");
    machine.launcher().opening(QUrl("web://host"), write("bin/outdated", "#!/nowhere/python2"))();
    // The shell may first have something to say about the programs that are missing here.
    const auto isTold = [&](const char *problem) {
        for (const QDeadlineTimer deadline(10'000); !deadline.hasExpired(); QThread::msleep(5))
            if (logged().endsWith(problem))
                return true;
        return false;
    };
    EXPECT_TRUE(isTold(" outdated could not be started\n"));
    write("bin/xdg-open", "#!/bin/sh\necho noise >&2; exit 3");
    machine.launcher().opening(QUrl("web://host"), {})();
    EXPECT_TRUE(isTold(" xdg-open could not open an item\n"));
    EXPECT_FALSE(logged().contains("noise"));
}

/// As one does on a disk that had stood still.
TEST_F(OtherProgramsTest, WaitsForNoItemAndOpensItWhenItAnswers)
{
    install("xdg-open");
    const QString slow = folder.filePath("slow.desktop");
    ASSERT_EQ(::mkfifo(qPrintable(slow), 0600), 0);
    const QString quick = write("quick.txt");
    const auto open = [&](FileActions &actions, const QString &path) {
        actions.add([&, path] {
            return [&, opening = machine.launcher().opening(QUrl::fromLocalFile(path), {})] {
                EXPECT_TRUE(opening());
                machine.mainLoop().stop();
            };
        });
    };
    FileActions one, other;
    open(one, slow);
    open(other, quick);
    machine.mainLoop().run();
    EXPECT_EQ(called(), "xdg-open|" + quick + "|");

    ::close(::open(qPrintable(slow), O_WRONLY)); // now it answers
    machine.mainLoop().run();
    EXPECT_EQ(called(), "xdg-open|" + slow + "|");
}

/// As a network share may do. What the reader then asks must not have gone with the machine.
TEST_F(OtherProgramsTest, AFileMayAnswerAfterTheMachinesEnd)
{
    install("pw-play");
    const QString late = folder.filePath("late");
    ASSERT_EQ(::mkfifo(qPrintable(late), 0600), 0);
    std::promise<QString> found;
    {
        LinuxMachine other;
        other.threads().read("Late", [&, &launcher = other.launcher(), &sounds = other.sounds()] {
            ::close(::open(qPrintable(late), O_RDONLY));
            sounds.playing({});
            found.set_value(launcher.pathOfProgram("pw-play"));
            return Threads::Call();
        });
    }
    ::close(::open(qPrintable(late), O_WRONLY));
    EXPECT_EQ(found.get_future().get(), folder.filePath("bin/pw-play"));
}

TEST_F(OtherProgramsTest, ListsSoundsAndPlaysThemOrSaysOnceThatItCannot)
{
    const QString bell = write("system/sounds/theme/stereo/bell.oga");
    const QString chime = write("system/sounds/Chime.wav");
    write("system/sounds/theme/index.theme");
    EXPECT_EQ(machine.sounds().soundsIn(Sounds::Place::System), QStringList({bell, chime}));

    const LogCapture log;
    machine.sounds().playing({})();
    machine.sounds().playing(chime)();
    EXPECT_EQ(log.messages().size(), 1);
    install("pw-play");
    machine.sounds().playing({})();
    EXPECT_EQ(called(), "pw-play|" + bell + "|");
}

} // namespace
