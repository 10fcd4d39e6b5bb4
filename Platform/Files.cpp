#include "Platform/Files.h"

#include <QSaveFile>

#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace Platform
{

QString replaceFile(const QString &path, const QByteArray &data)
{
    const bool isNew = !QFile::exists(path);
    QSaveFile file(path);
    if (!file.open(QFile::WriteOnly | QFile::Unbuffered))
        return file.errorString();
    // Not every file system knows of rights.
    if (isNew)
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    // Qt forgets the reason where a part still fitted onto the disk.
    for (qsizetype written = 0; written < data.size();) {
        const ssize_t count = ::write(file.handle(), data.data() + written, size_t(data.size() - written));
        if (count < 0 && errno != EINTR)
            return qt_error_string(errno);
        written += std::max<ssize_t>(count, 0);
    }
    // Some disks tell that they are full only when the data has to reach them.
    if (::fsync(file.handle()) != 0 && (errno == ENOSPC || errno == EDQUOT || errno == EIO))
        return qt_error_string(errno);
    return file.commit() ? QString() : file.errorString();
}

} // namespace Platform
