#pragma once

#include "Platform/Launcher.h"
#include "Platform/Sounds.h"

namespace Platform
{

/// Follows the desktop's own files: its lists of default applications and its desktop entries.
class LinuxLauncher : public Launcher
{
public:
    Opening opening(const QUrl &resource, const QString &application) const override;
    QStringList applicationsFor(const QUrl &resource) const override;
    QString pathOfProgram(const QString &name) const override;
    bool isInstalled(const QString &path) const override;
    std::unique_ptr<RunningCommand> runCommand(const QStringList &command, double secondsAtMost,
                                               Finished finished) override;
};

/// Has the sound server's own player play the sound themes' files and others.
class LinuxSounds : public Sounds
{
public:
    std::function<void()> playing(const QString &path) override;
    QStringList soundsIn(Place place) const override;

private:
    bool toldOfNoPlayer_ = false;
};

} // namespace Platform
