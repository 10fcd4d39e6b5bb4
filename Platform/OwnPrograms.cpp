#include "Platform/OwnPrograms.h"

#include "Platform/Folders.h"
#include "Platform/Log.h"

#include <QDir>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <mutex>

namespace Platform::OwnPrograms
{

namespace
{

/// A process loses its lock when it closes the file, also one that it opened a second time.
QString ownPath;
std::mutex ownPathMutex;

struct flock wholeFile()
{
    struct flock lock {
    };
    lock.l_type = F_WRLCK;
    return lock;
}

} // namespace

QString folder()
{
    const QString path = Folders::running();
    Folders::makePrivateFolders(path);
    return path;
}

bool announce(const QString &identifier)
{
    const std::lock_guard guard(ownPathMutex);
    const QString path = folder() + '/' + identifier;
    const int file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    struct flock lock = wholeFile();
    if (file >= 0 && ::fcntl(file, F_SETLK, &lock) == 0) {
        ownPath = path;
        ::futimens(file, nullptr); // those who watch the folder look again, now that the lock is there
        return true;
    }
    // A folder that can't be written is no reason not to run.
    const bool isTaken = file >= 0 && (errno == EAGAIN || errno == EACCES);
    if (!isTaken)
        logFailed("fcntl", formatted("%@: %s", path, std::strerror(errno)));
    ::close(file);
    return !isTaken;
}

std::map<qint64, QString> others()
{
    const std::lock_guard guard(ownPathMutex);
    std::map<qint64, QString> identifiers;
    for (const QFileInfo &each : QDir(folder()).entryInfoList(QDir::Files)) {
        QFile file(each.filePath());
        struct flock lock = wholeFile();
        if (each.filePath() != ownPath && file.open(QFile::ReadOnly) &&
            ::fcntl(file.handle(), F_GETLK, &lock) == 0 && lock.l_type != F_UNLCK)
            identifiers[lock.l_pid] = each.fileName();
    }
    return identifiers;
}

} // namespace Platform::OwnPrograms
