#include "Platform/FileLock.h"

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
    const QByteArray path = QFile::encodeName(path_);
    if (file_ < 0)
        file_ = ::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    int reason = errno;
    // Only network file systems want it to be open for writing.
    if (file_ < 0)
        file_ = ::open(path.constData(), O_RDONLY | O_CLOEXEC);
    if (file_ >= 0) {
        if (::flock(file_, LOCK_EX | LOCK_NB) == 0)
            return Taken;
        reason = errno;
    }
    problem_ = path_ + ": " + qt_error_string(reason);
    return reason == EWOULDBLOCK ? HeldByAnother : Failed;
}

} // namespace Platform
