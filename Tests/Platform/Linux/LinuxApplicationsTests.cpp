#include "Platform/DesktopEntries.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Support/XServer.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <csignal>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Platform/Linux/X11Connection.h"

#include <X11/Xutil.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

struct Files {
    QTemporaryDir folder;

    QString path(const QString &name) const { return folder.filePath(name); }

    void write(const QString &name, const QByteArray &text) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
};

TEST(LinuxProcesses, AreReadWithTheScriptsThatInterpretersRun)
{
    const Files files;
    const auto add = [&](const QString &number, const QByteArray &name, const QString &program,
                         const QByteArray &arguments) {
        files.write(number + "/stat",
                    number.toUtf8() + " (" + name + ") S 7 1 1 0 -1 0 0 0 0 0 0 0 0 0 20 0 1 0 0 0 0");
        files.write(number + "/cmdline", arguments);
        QFile::link(program, files.path(number + "/exe"));
    };
    const QString shell = QFileInfo("/bin/sh").canonicalFilePath();
    files.write("tool", "#! /bin/sh -e\n");
    files.write("note", "#!/usr/bin/perl\n");
    const QByteArray tool = files.path("tool").toUtf8();
    const QByteArray note = files.path("note").toUtf8();
    add("20", "a) R 9 (b", "/opt/a) R 9 (b", "a");
    add("3", "tool", shell, QByteArray("/bin/sh\0-e\0", 11) + tool + '\0' + "more");
    add("4", "sh", shell, QByteArray("sh\0", 3) + note);
    add("5", "updated", "/opt/updated (deleted)", "");
    files.write("6/stat", "6 (of another user) S 1");
    files.write("self/stat", "");
    ASSERT_EQ(::mkfifo(qPrintable(files.path("pipe")), 0600), 0); // whoever opens it waits
    add("7", "cat", "/opt/cat", QByteArray("cat\0", 4) + files.path("pipe").toUtf8());

    LinuxProcesses processes(files.folder.path());
    const auto found = [&] {
        QStringList lines;
        for (const LinuxProcess &process : processes.read())
            lines << QString("%1 %2 %3")
                         .arg(process.processId)
                         .arg(process.parentProcessId)
                         .arg(process.executable);
        return lines;
    };
    EXPECT_THAT(found(), ElementsAre("3 7 " + files.path("tool"), "4 7 " + shell, "5 7 /opt/updated",
                                     "7 7 /opt/cat", "20 7 /opt/a) R 9 (b"));

    add("4", "tool", shell, QByteArray("sh\0", 3) + tool);
    EXPECT_THAT(found(), testing::Contains("4 7 " + files.path("tool"))) << "it was caught as it started";

    QFile::remove(files.path("3/stat")); // not read any more
    QDir(files.path("20")).removeRecursively();
    QFile::remove(files.path("7/exe"));
    add("7", "other", "/opt/other", "");
    add("8", "new", "/opt/new", "");
    EXPECT_THAT(found(), ElementsAre("3 7 " + files.path("tool"), "4 7 " + files.path("tool"),
                                     "5 7 /opt/updated", "7 7 /opt/other", "8 7 /opt/new"));
}

TEST(LinuxProcesses, OfOneProgramAreOneApplication)
{
    const struct {
        const char *what;
        std::vector<LinuxProcess> processes;
        std::vector<qint64> applications;
    } cases[] = {
        {"helpers of a browser", {{2, 1, "/b/browser"}, {3, 2, "/b/zygote"}, {4, 3, "/b/browser"}}, {2, 3}},
        {"a script that starts the program", {{2, 1, "/bin/Player"}, {3, 2, "/opt/player", true}}, {3}},
        {"a run for each window",
         {{2, 1, "/b/term", true, "T"}, {3, 2, "/b/sh"}, {4, 3, "/b/term", true, "T"}},
         {3, 2}},
        {"programs of an interpreter", {{2, 1, "/b/java", true, "A"}, {3, 1, "/b/java", true, "B"}}, {2, 3}},
    };
    for (const auto &each : cases) {
        std::vector<qint64> applications;
        for (const auto &[program, process] : applicationsAmong(each.processes))
            applications.push_back(process.processId);
        EXPECT_EQ(applications, each.applications) << each.what;
    }
}

TEST(DesktopEntries, AreFoundByWindowClassOrProgram)
{
    const Files files;
    const auto add = [&](const QString &name, const QByteArray &lines) {
        files.write(name, "# comment\n[Desktop Entry]\nType=Application\n" + lines +
                              "\n[Desktop Action new]\nName=New Window\n");
    };
    QLocale::setDefault(QLocale("de_DE"));
    add("own/org.example.Editor.desktop",
        "Name=Text Editor\nName[de]=Texteditor\nExec=env A=b /usr/bin/editor --new %U");
    add("all/org.example.Editor.desktop", "Name=Hidden by the user's own\nExec=editor");
    add("all/Player.desktop", "Name=Player\nStartupWMClass=player-window\nExec=python3 /opt/player.py");
    add("all/hidden.desktop", "Name=Hidden\nNoDisplay=true\nExec=hidden");
    DesktopEntries entries({files.path("own"), files.path("all")});

    const auto nameFor = [&](const QString &executable, const QString &windowClass) {
        const DesktopEntry *entry = entries.entryFor(executable, windowClass);
        return entry ? entry->localizedName : QString();
    };
    EXPECT_EQ(nameFor("/usr/lib/editor", ""), "Texteditor");
    EXPECT_EQ(nameFor("/usr/bin/python3", "Player-Window"), "Player");
    EXPECT_EQ(nameFor("/usr/bin/python3", ""), "") << "it runs any program";
    EXPECT_EQ(nameFor("/usr/bin/hidden", "hidden"), "");

    add("own/new.desktop", "Name=New\nExec=new");
    EXPECT_EQ(nameFor("/usr/bin/new", ""), "New") << "installed while we run";
}

/// A program with a window, in a process of its own.
struct Client {
    Window window = 0;
    pid_t process;

    explicit Client(char *windowClass)
    {
        int ends[2];
        EXPECT_EQ(::pipe(ends), 0);
        process = ::fork();
        if (process == 0) {
            const auto connection = X11Connection::open();
            window = ::XCreateSimpleWindow(connection->display, connection->root, 0, 0, 10, 10, 0, 0, 0);
            XClassHint hint{windowClass, windowClass};
            ::XSetClassHint(connection->display, window, &hint);
            ::XSync(connection->display, False);
            [[maybe_unused]] const auto written = ::write(ends[1], &window, sizeof(window));
            ::pause();
        }
        EXPECT_EQ(::read(ends[0], &window, sizeof(window)), ssize_t(sizeof(window)));
        ::close(ends[0]);
        ::close(ends[1]);
    }
    ~Client() { end(); }

    void end()
    {
        if (process > 0) {
            ::kill(process, SIGKILL);
            ::waitpid(process, nullptr, 0);
        }
        process = 0;
    }
};

TEST(LinuxApplications, FollowWindowsAndTheirPrograms)
{
    const XServer server;
    ASSERT_TRUE(server.isRunning());
    const auto manager = X11Connection::open();
    ASSERT_TRUE(manager);
    const auto tell = [&](const char *property, const std::vector<Window> &windows) {
        ::XChangeProperty(manager->display, manager->root, ::XInternAtom(manager->display, property, False),
                          XA_WINDOW, 32, PropModeReplace,
                          reinterpret_cast<const unsigned char *>(windows.data()), int(windows.size()));
        ::XFlush(manager->display);
    };
    char oneClass[] = "One";
    char otherClass[] = "Other";
    Client one(oneClass);
    Client again(oneClass);
    Client other(otherClass);

    int argumentCount = 1;
    char name[] = "test";
    char *arguments[] = {name, nullptr};
    const QCoreApplication program(argumentCount, arguments);
    const Files files;
    files.write("applications/one.desktop", "[Desktop Entry]\nType=Application\nName=First\nExec=one\n");
    files.write("applications/other.desktop", "[Desktop Entry]\nType=Application\nName=Second\nExec=other\n");
    qputenv("XDG_DATA_HOME", files.folder.path().toUtf8());
    LinuxMachine machine;
    RunningApplications &applications = machine.applications();
    const auto becomesTrue = [](const auto &condition) {
        for (const QDeadlineTimer deadline(20'000); !condition() && !deadline.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 100);
        return condition();
    };
    const auto comesToFront = [&](const char *expected) {
        return becomesTrue(
            [&] { return applications.front() ? applications.front()->name == expected : !*expected; });
    };
    const auto isRunning = [&](const Application &application) {
        return std::ranges::count(applications.all(), application) > 0;
    };
    EXPECT_FALSE(applications.front());

    tell("_NET_CLIENT_LIST", {one.window, again.window, other.window});
    tell("_NET_ACTIVE_WINDOW", {one.window});
    ASSERT_TRUE(comesToFront("First"));
    const Application first = applications.front();
    EXPECT_EQ(first->executable, QFile::symLinkTarget("/proc/self/exe"));
    EXPECT_EQ(first->activationPolicy, ActivationPolicy::Regular);
    tell("_NET_ACTIVE_WINDOW", {other.window});
    EXPECT_TRUE(comesToFront("Second"));
    tell("_NET_ACTIVE_WINDOW", {again.window});
    EXPECT_TRUE(comesToFront("First"));
    EXPECT_EQ(applications.front(), first) << "two processes, one application";

    one.end();
    tell("_NET_CLIENT_LIST", {other.window});
    tell("_NET_ACTIVE_WINDOW", {0});
    EXPECT_TRUE(comesToFront(""));
    EXPECT_TRUE(isRunning(first)) << "it goes on without a window";
    again.end();
    EXPECT_TRUE(becomesTrue([&] { return !isRunning(first); }));
}

} // namespace
