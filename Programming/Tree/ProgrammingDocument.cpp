#include "Programming/Tree/ProgrammingDocument.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/ProductFolder.h"
#include "Basics/ProgramRole.h"
#include "Basics/VXVersionNumber.h"
#include "Platform/Bundle.h"
#include "Platform/Files.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/PropertyLists/Values.h"

#include <QFile>

#include <optional>

using namespace Platform;

namespace
{

QString releasePath() { return applicationSupportFolder() + "/Programming.plist"; }
QString betaPath() { return applicationSupportFolder() + "/Programming (Beta).plist"; }

std::vector<ProgrammingDocument::KeptFile> keptFiles;

bool isUnread(const QString &path) { return unreadFiles().contains(path); }

QString problemOf(const PropertyListFile &file)
{
    return file.state == PropertyListFile::Good ? "it does not contain an archived array" : file.problem;
}

/// The array that the file holds. A file without one goes aside, where the next save can't overwrite it; one
/// that may not be read stays, and no save will.
std::optional<QVariantList> contentsOfProgrammingFile(const QString &path)
{
    if (UserDefaults::isOn("UnitTest")) {
        logLine("Ignoring programming file due to -UnitTest command line argument");
        return QVariantList();
    }
    const PropertyListFile file = readPropertyListFile(path);
    if (file.state == PropertyListFile::Good && isArray(file.value))
        return file.value.toList();
    if (file.state == PropertyListFile::Absent)
        return {};
    const QString problem = problemOf(file);
    if (programRole() == ProgramRole::Helper || file.state == PropertyListFile::Unreadable) {
        logLine(formatted("%@ can't be read: %@", path, problem));
        return {};
    }
    const auto newPath = moveFileAside(path);
    keptFiles.push_back({newPath.value_or(QString()), false});
    if (newPath)
        logLine(formatted("%@ can't be read: %@. It was renamed to %@", path, problem, *newPath));
    else
        logLine(formatted("%@ can't be read: %@. It could not be renamed", path, problem));
    return {};
}

/// With both files there, the versions tell which is the newer programming.
bool isBetaNewer()
{
    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    if (prefs.previousInstalledVersion.isEmpty())
        return true;
    const VXVersionNumber running = VXVersionNumber::versionNumberFromMainBundle();
    const VXVersionNumber previous(prefs.previousInstalledVersion);
    const VXVersionNumber beta(prefs.betaProgrammingVersion.isEmpty() ? "4.5.0d1"
                                                                      : prefs.betaProgrammingVersion);
    if (running < previous)
        return false;
    return running == beta || !(previous < beta);
}

std::optional<ProgrammingDocument::Programming> readFromFile()
{
    const auto release = contentsOfProgrammingFile(releasePath());
    const auto beta = contentsOfProgrammingFile(betaPath());
    if (beta && (!release || isBetaNewer()))
        return {{.dictionaries = *beta, .path = betaPath()}};
    if (release)
        return {{.dictionaries = *release, .path = releasePath()}};
    return {};
}

QByteArray bytesOf(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

QVariantList defaultProgrammingItems()
{
    const QString path = Bundle::resource("DefaultProgramming.gantx");
    if (path.isEmpty())
        logFailed("examplesPath != nil");
    return path.isEmpty() ? QVariantList() : ProgrammingDocument::exportedItems(path);
}

} // namespace

QVariantList ProgrammingDocument::exportedItems(const QString &path)
{
    const QVariant collection = readPropertyListFile(path).value.toMap().value("Collection");
    if (!isArray(collection)) {
        if (collection.isValid())
            logNotA("collectionArray", "list");
        else
            logNil("collectionArray");
        return {};
    }
    QVariantList items;
    for (const QVariant &each : collection.toList()) {
        const QVariant content = each.toMap().value("ScratchpadContent");
        if (!isDictionary(each))
            logNotA("collectionDictionary", "dictionary");
        else if (!content.isValid())
            logNil("itemArray");
        else if (!isArray(content))
            logNotA("itemArray", "list");
        else
            items << content.toList();
    }
    return items;
}

ProgrammingDocument::Programming ProgrammingDocument::read()
{
    const auto stored = readFromFile();
    Programming programming;
    if (stored) {
        programming = *stored;
    } else {
        programming.dictionaries = CorvanePrefs::sharedPrefs().rootGroupArray();
        if (!programming.dictionaries.isEmpty())
            programming.source = OldSettings;
    }
    // Settings may have been written long before the first document is.
    const bool isNewUser = (!stored && keptFiles.empty()) || !CorvanePrefs::sharedPrefs().userWrittenPrefs;
    if (programRole() == ProgramRole::Editor && programming.dictionaries.isEmpty() && isNewUser &&
        !isUnread(releasePath()) && !isUnread(betaPath()))
        programming = {defaultProgrammingItems(), DefaultProgramming};
    return programming;
}

void ProgrammingDocument::keepCopyOf(const QString &path)
{
    // Until the user saves, every start finds the same document.
    QString copy = path + ".damaged";
    for (int number = 2; QFile::exists(copy) && bytesOf(copy) != bytesOf(path); ++number)
        copy = path + ".damaged" + QString::number(number);
    keptFiles.push_back(
        {QFile::exists(copy) || replaceFile(copy, bytesOf(path)).isEmpty() ? copy : QString(), true});
}

std::vector<ProgrammingDocument::KeptFile> ProgrammingDocument::takeFilesKeptAside()
{
    return std::exchange(keptFiles, {});
}

QString ProgrammingDocument::whyThereIsNone()
{
    for (const QString &path : {releasePath(), betaPath()})
        if (const PropertyListFile file = readPropertyListFile(path);
            file.state != PropertyListFile::Absent && !isArray(file.value))
            return formatted("The programming in %@ can't be read: %@.", path, problemOf(file));
    return formatted("There is no programming yet. It is looked for in %@.", releasePath());
}

bool ProgrammingDocument::write(const QVariantList &dictionaries, QString *reason)
{
    if (programRole() == ProgramRole::Helper)
        return false;
    const VXVersionNumber version = VXVersionNumber::versionNumberFromMainBundle();
    const bool isRelease = version.isReleasePhase() || version.isCandidatePhase();
    QString problem;
    const QString path = isRelease ? releasePath() : betaPath();
    if (!writePropertyListFile(path, dictionaries, &problem)) {
        if (reason)
            *reason = problem.contains(path) ? problem : formatted("%@: %@", path, problem);
        return logTrue("localError != ((void *)0)", problem);
    }

    CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    if (isRelease && !isUnread(betaPath()))
        QFile::remove(betaPath());
    prefs.betaProgrammingVersion = isRelease ? QString() : version.stringValue();
    prefs.needsToWrite = true;
    prefs.legacyValuesWereSaved({"RootGroup"});
    return true;
}
