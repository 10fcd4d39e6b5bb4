#include "Platform/Files.h"

#include <QFileInfo>
#include <QSaveFile>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace Platform
{

namespace
{

/// Only root can. Some file systems know of no owners.
void giveToOwnerOf(const QString &neighbour, int file)
{
    struct stat status {
    };
    if (::geteuid() != 0 || ::stat(QFile::encodeName(neighbour).constData(), &status) != 0)
        return;
    [[maybe_unused]] const int result = ::fchown(file, status.st_uid, status.st_gid);
}

QString folderOf(const QString &path)
{
    const QFileInfo file(path);
    return QFileInfo(file.isSymLink() ? file.symLinkTarget() : path).path();
}

} // namespace

bool makeFolder(const QString &path, mode_t rights)
{
    const QByteArray name = QFile::encodeName(path);
    if (::mkdir(name.constData(), rights) != 0)
        return false;
    // By its number: another user could put something else in its place.
    if (const int folder = ::open(name.constData(), O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC); folder >= 0) {
        giveToOwnerOf(folderOf(path), folder);
        ::close(folder);
    }
    return true;
}

int openOrMakeFile(const QString &path, int flags, mode_t rights)
{
    const QByteArray name = QFile::encodeName(path);
    // Only what was made here is given away, not what another user links to from there meanwhile.
    const int file = ::open(name.constData(), flags | O_CREAT | O_EXCL, rights);
    if (file < 0 && errno == EEXIST)
        return ::open(name.constData(), flags | O_CREAT, rights);
    if (file >= 0)
        giveToOwnerOf(folderOf(path), file);
    return file;
}

QString replaceFile(const QString &path, const QByteArray &data, FileRights rights)
{
    const bool isNew = !QFile::exists(path);
    QSaveFile file(path);
    if (!file.open(QFile::WriteOnly | QFile::Unbuffered))
        return file.errorString();
    // Not every file system knows of rights.
    if (isNew && rights == FileRights::Private)
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    giveToOwnerOf(isNew ? folderOf(path) : path, file.handle());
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
