#pragma once

#include <QString>

namespace Platform
{

/// A lock that one process at a time can have. The kernel drops it with the process, in whatever way that
/// ends, so it does not matter what an earlier one left in the file.
class FileLock
{
public:
    enum Result { Taken, HeldByAnother, Failed };

    explicit FileLock(const QString &path) : path_(path) {}
    ~FileLock();
    FileLock(const FileLock &) = delete;
    FileLock &operator=(const FileLock &) = delete;

    /// Does not wait. Where the disk can't be written the file is one in memory.
    Result take();
    /// Why it failed, with the path.
    QString problem() const { return problem_; }

private:
    const QString path_;
    int file_ = -1;
    QString problem_;
};

} // namespace Platform
