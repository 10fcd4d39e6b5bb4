#include "Platform/Folders.h"

#include <QDir>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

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
} // namespace

void setRoot(const QString &path) { root() = path; }

QString home() { return root().isEmpty() ? usersHome() : root() + "/home"; }
QString userLibrary() { return home() + "/Library"; }
QString localLibrary() { return root() + "/Library"; }
QString users() { return root().isEmpty() ? "/home" : root(); }

bool makePrivateFolder(const QString &path)
{
    return ::mkdir(QFile::encodeName(path).constData(), 0700) == 0 || isFolderAlready(path);
}

QString anonymized(const QString &text)
{
    // An account without a folder of its own has the root folder as its home.
    if (home() == "/")
        return text;
    return QString(text).replace(home(), users() + "/USER", Qt::CaseInsensitive);
}

} // namespace Platform::Folders
