#include "Platform/FileLock.h"

#include "Platform/Folders.h"

#include <QFile>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

namespace Platform
{

FileLock::~FileLock()
{
    if (file_ >= 0)
        ::close(file_);
}

FileLock::Result FileLock::take()
{
    const auto open = [this](const QString &path, int flags) {
        if (file_ < 0)
            file_ = ::open(QFile::encodeName(path).constData(), flags | O_CLOEXEC, 0644);
    };
    open(path_, O_RDWR | O_CREAT);
    int reason = errno;
    // Only network file systems want it to be open for writing.
    open(path_, O_RDONLY);
    if (reason == EROFS)
        open(Folders::madeInMemory(path_), O_RDWR | O_CREAT);
    if (file_ >= 0) {
        if (::flock(file_, LOCK_EX | LOCK_NB) == 0)
            return Taken;
        reason = errno;
    }
    problem_ = path_ + ": " + qt_error_string(reason);
    return reason == EWOULDBLOCK ? HeldByAnother : Failed;
}

} // namespace Platform
