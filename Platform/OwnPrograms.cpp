#include "Platform/OwnPrograms.h"

#include "Platform/Files.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"

#include <QDir>

#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <utility>

namespace Platform::OwnPrograms
{

namespace
{

/// A process loses its lock when it closes the file, also one that it opened a second time.
struct Announcement {
    QString path;
    int files[2] = {-1, -1};
};
Announcement own;
/// Those of other programs stay open: opening them tells everyone to look again.
std::map<QString, int> opened;
std::mutex mutex;

/// Where the programs may have their files: on the disk, and in memory for when that can't be written.
QStringList folders()
{
    QStringList paths{Folders::running(), Folders::inMemory(Folders::running())};
    paths.removeAll(QString());
    for (const QString &path : std::as_const(paths))
        Folders::makePrivateFolders(path);
    return paths;
}

int openForReading(const QString &path)
{
    return ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
}

struct flock wholeFile()
{
    struct flock lock {
    };
    lock.l_type = F_WRLCK;
    return lock;
}

/// The other process that has a lock on the file, or 0.
qint64 holderOf(int file)
{
    struct flock lock = wholeFile();
    return ::fcntl(file, F_GETLK, &lock) == 0 && lock.l_type != F_UNLCK ? lock.l_pid : 0;
}

} // namespace

bool announce(const QString &identifier)
{
    if (std::ranges::any_of(others(), [&](const auto &other) { return other.second == identifier; }))
        return false;
    const std::lock_guard guard(mutex);
    int file = -1;
    QString path;
    for (const QString &folder : folders())
        if (file < 0)
            file = openOrMakeFile(path = folder + '/' + identifier, O_RDWR | O_CLOEXEC, 0600);
    const struct flock lock = wholeFile();
    if (file >= 0 && ::fcntl(file, F_SETLK, &lock) == 0) {
        // Whoever watches the folder hears that a file is opened, and looks again now that the lock is there.
        own = {path, {file, openForReading(path)}};
        return true;
    }
    // A folder that can't be used is no reason not to run.
    const bool wasTaken = file >= 0 && (errno == EAGAIN || errno == EACCES);
    if (!wasTaken)
        logFailed("fcntl", formatted("%@: %s", path, std::strerror(errno)));
    ::close(file);
    return !wasTaken;
}

void withdraw()
{
    const std::lock_guard guard(mutex);
    for (const int file : std::exchange(own, {}).files)
        ::close(file);
}

std::map<qint64, QString> others()
{
    const std::lock_guard guard(mutex);
    std::map<qint64, QString> identifiers;
    for (const QString &folder : folders())
        for (const QFileInfo &each : QDir(folder).entryInfoList(QDir::Files)) {
            const QString path = each.filePath();
            if (path == own.path)
                continue;
            int &file = opened.try_emplace(path, -1).first->second;
            if (struct stat status{}; ::fstat(file, &status) != 0 || status.st_nlink == 0) {
                ::close(file);
                file = openForReading(path);
            }
            if (const qint64 process = holderOf(file))
                identifiers[process] = each.fileName();
        }
    return identifiers;
}

Watch::Watch(std::function<void()> changed) : events_(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
{
    for (const QString &folder : folders())
        ::inotify_add_watch(events_, QFile::encodeName(folder).constData(), IN_OPEN | IN_CLOSE);
    notifier_ = std::make_unique<QSocketNotifier>(events_, QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this, changed = std::move(changed)] {
        alignas(inotify_event) char events[4096];
        bool isOfFile = false; // looking into the folder opens that
        for (ssize_t length = 0; (length = ::read(events_, events, sizeof(events))) > 0;)
            for (ssize_t i = 0; i < length;) {
                const auto *event = reinterpret_cast<const inotify_event *>(events + i);
                isOfFile |= !(event->mask & IN_ISDIR);
                i += ssize_t(sizeof(inotify_event) + event->len);
            }
        if (isOfFile)
            changed();
    });
}

Watch::~Watch()
{
    notifier_.reset();
    ::close(events_);
}

} // namespace Platform::OwnPrograms
