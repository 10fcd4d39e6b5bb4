#include "Platform/FileLock.h"

#include "Platform/Files.h"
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
    const auto openForWriting = [this](const QString &path) {
        if (file_ < 0)
            file_ = openOrMakeFile(path, O_RDWR | O_CLOEXEC, 0644);
    };
    openForWriting(path_);
    int reason = errno;
    // Only network file systems want it to be open for writing.
    if (file_ < 0)
        file_ = ::open(QFile::encodeName(path_).constData(), O_RDONLY | O_CLOEXEC);
    if (reason == EROFS)
        openForWriting(Folders::madeInMemory(path_));
    if (file_ >= 0) {
        if (::flock(file_, LOCK_EX | LOCK_NB) == 0)
            return Taken;
        reason = errno;
    }
    problem_ = path_ + ": " + qt_error_string(reason);
    return reason == EWOULDBLOCK ? HeldByAnother : Failed;
}

} // namespace Platform
