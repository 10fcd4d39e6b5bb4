#include "Platform/Files.h"

#include <QSaveFile>

#include <unistd.h>

#include <cerrno>

namespace Platform
{

QString replaceFile(const QString &path, const QByteArray &data)
{
    const bool isNew = !QFile::exists(path);
    QSaveFile file(path);
    // Some disks tell that they are full only when the data has to reach them.
    const auto reachesDisk = [&] {
        return ::fsync(file.handle()) == 0 || (errno != ENOSPC && errno != EDQUOT && errno != EIO);
    };
    if (!file.open(QFile::WriteOnly))
        return file.errorString();
    // Not every file system knows of rights.
    if (isNew)
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    if (file.write(data) != data.size() || !file.flush())
        return file.errorString();
    if (!reachesDisk())
        return qt_error_string(errno);
    return file.commit() ? QString() : file.errorString();
}

} // namespace Platform
