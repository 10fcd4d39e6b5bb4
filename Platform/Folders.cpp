#include "Platform/Folders.h"

#include "Platform/Files.h"
#include "Platform/TextFormat.h"

#include <QDir>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <mutex>
#include <optional>

namespace Platform::Folders
{

namespace
{
QString &root()
{
    static QString path;
    return path;
}

/// Services and scheduled jobs may be started without the variable.
QString usersHome()
{
    if (!qEnvironmentVariableIsEmpty("HOME"))
        return QDir::homePath();
    passwd entry{};
    passwd *found = nullptr;
    char texts[4096];
    ::getpwuid_r(::geteuid(), &entry, texts, sizeof(texts), &found);
    return found ? QDir::cleanPath(QFile::decodeName(found->pw_dir)) : QDir::homePath();
}

/// Leaves `errno` as it is.
bool isFolderAlready(const QString &path)
{
    const int reason = errno;
    const bool isFolder = QFileInfo(path).isDir();
    errno = reason;
    return isFolder;
}

QString productFolderIn(const char *variable, const char *belowHome)
{
    const QString chosen = root().isEmpty() ? qEnvironmentVariable(variable) : QString();
    return QDir::cleanPath((chosen.startsWith('/') ? chosen : home() + belowHome) + "/Gantrix");
}

QString newerData() { return productFolderIn("XDG_DATA_HOME", "/.local/share"); }

bool holdsProgramming(const QString &folder)
{
    return QFileInfo::exists(folder + "/Programming.plist") ||
           QFileInfo::exists(folder + "/Programming (Beta).plist");
}

std::mutex choiceMutex;
std::optional<bool> choiceOfLibrary;

bool usesLibrary()
{
    const std::lock_guard lock(choiceMutex);
    if (!choiceOfLibrary)
        choiceOfLibrary = holdsProgramming(olderData()) && !holdsProgramming(newerData());
    return *choiceOfLibrary;
}
} // namespace

void setRoot(const QString &path)
{
    const std::lock_guard lock(choiceMutex);
    root() = path;
    choiceOfLibrary.reset();
}

QString home() { return root().isEmpty() ? usersHome() : root() + "/home"; }

QString data() { return usesLibrary() ? olderData() : newerData(); }
QString settings()
{
    return usesLibrary() ? userLibrary() + "/Preferences" : productFolderIn("XDG_CONFIG_HOME", "/.config");
}
QString settingsOfHost()
{
    return usesLibrary() ? localLibrary() + "/Preferences" : root() + "/etc/xdg/Gantrix";
}
QString logs()
{
    return usesLibrary() ? userLibrary() + "/Logs/Gantrix"
                         : productFolderIn("XDG_STATE_HOME", "/.local/state");
}
QString running() { return (usesLibrary() ? userLibrary() : newerData()) + "/Running"; }
QString dataOfAll() { return QFileInfo(newerData()).path(); }
QString inMemory(const QString &path)
{
    const QString folder = formatted("/dev/shm/Gantrix-%u", ::geteuid());
    const QByteArray name = QFile::encodeName(folder);
    ::mkdir(name.constData(), 0700);
    // Anybody may make a folder of that name there.
    struct stat status {
    };
    const bool isUsers = ::lstat(name.constData(), &status) == 0 && S_ISDIR(status.st_mode) &&
                         status.st_uid == ::geteuid() && !(status.st_mode & 077);
    return isUsers ? folder + path : QString();
}
QString madeInMemory(const QString &path)
{
    const QString file = inMemory(path);
    return !file.isEmpty() && makePrivateFolders(QFileInfo(file).path()).isEmpty() ? file : QString();
}
QString olderData() { return userLibrary() + "/Application Support/Gantrix"; }

QString userLibrary() { return home() + "/Library"; }
QString localLibrary() { return root() + "/Library"; }
QString users() { return root().isEmpty() ? "/home" : root(); }

bool makePrivateFolder(const QString &path) { return makeFolder(path, 0700) || isFolderAlready(path); }

QString makePrivateFolders(const QString &path)
{
    const QString above = QFileInfo(path).path();
    if (above != home() && above != path && !QFileInfo(above).isDir())
        if (const QString problem = makePrivateFolders(above); !problem.isEmpty())
            return problem;
    if (makePrivateFolder(path))
        return {};
    const QString reason = qt_error_string(errno);
    return formatted("Failed to create '%@': %@", path, reason);
}

QString anonymized(const QString &text)
{
    // An account without a folder of its own has the root folder as its home.
    if (home() == "/")
        return text;
    return QString(text).replace(home(), users() + "/USER", Qt::CaseInsensitive);
}

} // namespace Platform::Folders
