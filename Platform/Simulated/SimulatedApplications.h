#pragma once

#include "Platform/Applications.h"

namespace Platform
{

/// Applications that start, quit and come to the front when told to.
class SimulatedApplications : public RunningApplications
{
public:
    /// An application from its folder, such as "/Applications/Name.app", or from its program. What is not
    /// given is made from the path and the next free process number.
    Application launch(const QString &path, RunningApplication details = {});
    void quit(const Application &application);
    /// None with null.
    void bringToFront(const Application &application);

    /// Several applications quit and start at one go.
    void replace(const Applications &gone, const Applications &started);
    /// An application that has yet to start.
    Application make(const QString &path, RunningApplication details = {});

    std::shared_ptr<void> lookForHidden() override { return interest_; }
    bool looksForHidden() const { return interest_.use_count() > 1; }

private:
    std::shared_ptr<void> interest_ = std::make_shared<int>();
    qint64 lastProcessId_ = 100;
};

} // namespace Platform
