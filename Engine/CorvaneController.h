#pragma once

#include "Platform/Notifications.h"

/// Starts, stops, suspends and resumes the engine, each in a fixed order of its services. Only one of the two
/// programs runs it at a time.
class CorvaneController
{
public:
    /// Makes the product's folder, if it is not there.
    static CorvaneController &sharedInstance();

    void start();
    void stop();
    /// Ends all output and lets go of devices, programming and driver; `rebuild` loads them anew.
    void flush();
    void rebuild();
    /// For the time in which another user is in front or the machine sleeps.
    void suspend();
    void resume();
    bool isRunning() const { return running_; }

private:
    CorvaneController();
    void buildTree();

    bool running_ = false;
    Platform::Observations observations_;
};
