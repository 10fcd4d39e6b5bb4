#include "Platform/Bundle.h"
#include "Platform/DesktopEntries.h"

#include <QDirIterator>
#include <QRegularExpression>

#include <sys/inotify.h>
#include <unistd.h>

#include "Editor/WholeEditor.h"

namespace
{

/// Answers a condition that holds once the file, or one in the folder, was opened.
auto watchOpening(const QString &path)
{
    const auto events = std::make_shared<QFile>();
    EXPECT_TRUE(
        events->open(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC), QFile::ReadOnly, QFile::AutoCloseHandle));
    EXPECT_GE(::inotify_add_watch(events->handle(), qPrintable(path), IN_OPEN), 0) << qPrintable(path);
    return [events] {
        char event[4096];
        return ::read(events->handle(), event, sizeof(event)) > 0;
    };
}

TEST_F(WholeEditor, RunsWhereItIsInstalledAndWritesOnlyToTheDesktopsFolders)
{
    const QString root = Folders::users() + "/installed", prefix = root + "/opt/a b";
    qputenv("DESTDIR", root.toUtf8());
    for (const QString place : {"/earlier", "/opt/a b"})
        ASSERT_TRUE(Program(cmakeProgram, {"--install", buildFolder, "--prefix", place}).endsWell());

    const QString entry = prefix + "/share/applications/Gantrix.desktop";
    const QString autostart = root + "/etc/xdg/autostart/GantrixHelper.desktop";
    Program validation("desktop-file-validate", {entry, autostart});
    EXPECT_TRUE(validation.endsWell());
    EXPECT_EQ(validation.readAll().toStdString(), "");
    EXPECT_EQ(QDir(prefix + "/lib/udev/rules.d").entryList(QDir::Files), QStringList("70-gantrix.rules"));
    const auto commandOf = [](const QString &path) {
        return QProcess::splitCommand(readDesktopGroup(path, "Desktop Entry").value("Exec"));
    };

    const auto iconIsRead = watchOpening(prefix + "/share/gantrix/Icons");
    const auto programmingIsRead = watchOpening(prefix + "/share/gantrix/DefaultProgramming.gantx");
    const auto examplesAreRead = watchOpening(prefix + "/share/gantrix/Examples");
    const QString file = Folders::users() + "/Mine.gantx";
    ASSERT_TRUE(QFile::copy(Bundle::resource("Examples/Example 1 - Signature.gantx"), file));
    editor.emplace(root + commandOf(entry).value(0),
                   QStringList{file, "-EditorDelegate_PaletteWindowState", "none",
                               "-EditorDelegate_InspectorWindowState", "none"});
    AWAIT(
        std::ranges::any_of(shown(), [&](const Shown &window) { return titleOf(window) == "Import: Mine"; }));
    AWAIT(examplesAreRead());
    AWAIT(iconIsRead());
    AWAIT(programmingIsRead());
    QFile libraries(formatted("/proc/%lld/maps", editor->processId()));
    ASSERT_TRUE(libraries.open(QFile::ReadOnly));
    EXPECT_FALSE(libraries.readAll().contains(buildFolder));
    editor.reset();

    const QStringList atLogin = commandOf(autostart);
    const Program helper(root + atLogin.value(0), atLogin.mid(1));
    AWAIT(GantrixHelperService::active().value_or(false));

    const QRegularExpression ofTheDesktop(R"(^\.(local/share|local/state|config|cache)/)");
    for (QDirIterator files(Folders::home(), QDir::Files | QDir::Hidden | QDir::System,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
        const QString path = QDir(Folders::home()).relativeFilePath(files.next());
        EXPECT_TRUE(path.contains(ofTheDesktop)) << qPrintable(path);
    }
    EXPECT_FALSE(QFile::exists(Folders::userLibrary()));

    ASSERT_TRUE(Program(cmakeProgram, {"--build", buildFolder, "--target", "uninstall"}).endsWell());
    EXPECT_FALSE(QDirIterator(root, QDir::Files, QDirIterator::Subdirectories).hasNext());
    for (const QString &place : {root + "/earlier", prefix})
        EXPECT_FALSE(QFile::exists(place + "/share/gantrix") || QFile::exists(place + "/lib/gantrix"));
}

} // namespace
