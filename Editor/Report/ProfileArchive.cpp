#include "Editor/Report/ProfileArchive.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/CorvaneUndoManager.h"
#include "Basics/Localizers.h"
#include "Basics/ProductFolder.h"
#include "Editor/Report/ProfilePages.h"
#include "Platform/Files.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Tree/RootGroup.h"

#include <QDirIterator>

using namespace Platform;

namespace
{

constexpr auto topFolder = "GantrixProfile";
constexpr double secondsForPacking = 300;

} // namespace

ProfileArchive::ProfileArchive(const QString &path, std::function<void(const Result &)> finished)
    : path_(path),
      finished_(std::move(finished)),
      crashReports_(ProfilePages::crashReports()),
      folder_(QDir::temp().absoluteFilePath("Gantrix.XXXXXX"))
{
    for (const ProfilePage &page : ProfilePages::pagesToWrite())
        entries_.emplace_back(page).latestContent(true);
    crashReports_.latestContent(true);
    // Every command has its time limit, so this ends.
    observations_.observe(ProfileEntryContentWasUpdated, [this](const Notification &) { packIfReady(); });
}

void ProfileArchive::packIfReady()
{
    const auto isReady = [](ProfileEntry &entry) { return entry.latestContent(false) != nullptr; };
    if (!isReady(crashReports_) || !std::ranges::all_of(entries_, isReady))
        return;
    observations_.clear();
    if (!folder_.isValid())
        return std::exchange(finished_, {})({QDir::tempPath() + ": " + folder_.errorString(), {}});
    fillFolder();
    writeTask_ = Machine::current().launcher().runCommand(
        {"tar", "-czf", "-", "--owner=0", "--group=0", "--numeric-owner", "-C", folder_.path(), topFolder},
        secondsForPacking, [this](const CommandResult &packed) { store(packed); });
}

void ProfileArchive::fillFolder()
{
    for (ProfileEntry &entry : entries_) {
        const QString name = QString(entry.title()).remove('/') + ".rtf";
        const QByteArray rtf = entry.latestContent(false)->rtf();
        logLine(formatted("Writing %@ (%lu bytes)", name, rtf.size()));
        write("Profile/" + name, rtf);
    }

    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    QStringList documents{prefs.hostPreferencesPath(), prefs.userPreferencesPath(),
                          pathOfLegacyFile("Virtual Devices.plist")};
    for (const QString name : {"Known Devices.plist", "Programming.plist", "Programming (Beta).plist"})
        documents << applicationSupportFolder() + '/' + name;
    placeFor("Gantrix/");
    for (const QString &path : std::as_const(documents))
        if (QFileInfo::exists(path))
            copy(path, "Gantrix/" + QFileInfo(path).fileName());
    if (CorvaneUndoManager::currentUndoManager()->dirty()) {
        const QString name = "Gantrix/UnsavedProgramming.plist";
        const QVariant pages = RootGroup::defaultRootGroup()->dictRepresentation().value("Pages");
        if (QString problem; !writePropertyListFile(placeFor(name), pages, &problem))
            missing_ << name + ": " + problem;
    }

    const QDir logs(Folders::logs());
    if (logs.exists())
        placeFor("Application Logs/");
    for (QDirIterator files(logs.path(), QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        const QString path = files.next();
        copy(path, "Application Logs/" + logs.relativeFilePath(path));
    }

    placeFor("System Logs/");
    if (!crashReports_.hasFailed())
        write("System Logs/" + crashReports_.title() + ".txt",
              crashReports_.latestContent(false)->string().toUtf8());
}

/// Makes the folders on the way.
QString ProfileArchive::placeFor(const QString &name) const
{
    const QString path = QDir(folder_.filePath(topFolder)).filePath(name);
    QDir().mkpath(path.section('/', 0, -2));
    return path;
}

void ProfileArchive::write(const QString &name, const QByteArray &data)
{
    if (const QString problem = replaceFile(placeFor(name), data); !problem.isEmpty())
        missing_ << name + ": " + problem;
}

void ProfileArchive::copy(const QString &path, const QString &name)
{
    if (QFile file(path); !file.copy(placeFor(name)))
        missing_ << name + ": " + file.errorString();
}

void ProfileArchive::store(const CommandResult &packed)
{
    std::exchange(finished_, {})(
        {packed.failure.isEmpty() ? replaceFile(path_, packed.output) : packed.failure, missing_});
}
