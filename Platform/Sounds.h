#pragma once

#include <QStringList>

#include <functional>

namespace Platform
{

/// Plays sounds, without waiting for their end. What can't be played leaves a line in the log. It outlives
/// the machine, as a launcher does.
class Sounds
{
public:
    /// Whom sounds were installed for.
    enum class Place { System, Network, Shared, User };

    virtual ~Sounds() = default;

    /// Looks for the file, or without one for the alert, and for what plays it. From any thread, since that
    /// can take long. What it answers plays the sound, on the main thread.
    virtual std::function<void()> playing(const QString &path) = 0;
    /// The paths of the sound files there, in the order of their file names.
    virtual QStringList soundsIn(Place place) const = 0;

    /// The installed sound whose file has that name before its extension, the user's own first; or nothing.
    QString soundNamed(const QString &name) const
    {
        for (const Place place : {Place::User, Place::Shared, Place::Network, Place::System})
            for (const QString &path : soundsIn(place))
                if (path.section('/', -1).section('.', 0, -2) == name)
                    return path;
        return {};
    }
};

} // namespace Platform
