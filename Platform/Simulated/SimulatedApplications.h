#pragma once

#include "Platform/Applications.h"

#include <functional>

namespace Platform
{

/// Applications that start, quit and come to the front when told to.
class SimulatedApplications : public RunningApplications
{
public:
    /// An application from its folder, such as "/Applications/Name.app", or from its program. What is not
    /// given is made from the path and the next free process number.
    Application launch(const QString &path, RunningApplication details = {});
    /// Another part of a program that runs shows its first window. It has a desktop file of its own.
    Application show(const Application &application, const QString &desktopFile);
    /// With all that its program shows.
    void quit(const Application &application);
    /// None with null.
    void bringToFront(const Application &application);
    using RunningApplications::setFrontSource;

    /// Several applications quit and start at one go.
    void replace(const Applications &gone, const Applications &started);
    /// An application that has yet to start.
    Application make(const QString &path, RunningApplication details = {});

    std::shared_ptr<void> follow(Programs programs) override { return interests_[size_t(programs)]; }
    bool isFollowed(Programs programs) const { return interests_[size_t(programs)].use_count() > 1; }

private:
    std::shared_ptr<void> interests_[2] = {std::make_shared<int>(), std::make_shared<int>()};
    qint64 lastProcessId_ = 100;
};

} // namespace Platform
