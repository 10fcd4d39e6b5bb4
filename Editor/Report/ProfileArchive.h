#pragma once

#include "Editor/Report/ProfileEntry.h"

#include <QTemporaryDir>

#include <list>

/// One save of the profile: gathers the pages anew, puts them into a private folder with copies of the
/// settings, the programming and the logs, and packs that. The folder goes with this object.
class ProfileArchive
{
public:
    struct Result {
        QString failure;     ///< why there is no archive; a file that was at its place is untouched then
        QStringList missing; ///< what should be in it and is not, each with the reason
    };
    /// Answers in a later turn of the main loop, in which this may be deleted.
    ProfileArchive(const QString &path, std::function<void(const Result &)> finished);

private:
    void packIfReady();
    void fillFolder();
    QString placeFor(const QString &name) const;
    void write(const QString &name, const QByteArray &data);
    void copy(const QString &path, const QString &name);
    void store(const Platform::CommandResult &packed);

    const QString path_;
    std::function<void(const Result &)> finished_;
    std::list<ProfileEntry> entries_;
    ProfileEntry crashReports_;
    QTemporaryDir folder_;
    QStringList missing_;
    std::unique_ptr<Platform::RunningCommand> writeTask_;
    Platform::Observations observations_;
};
