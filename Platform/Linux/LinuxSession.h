#pragma once

#include "Platform/Linux/Bus.h"
#include "Platform/Session.h"

struct sd_login_monitor;

namespace Platform
{

/// The session as systemd knows it. Where there is no systemd, the user is always in front and the machine
/// never sleeps.
class LinuxSession : public Session
{
public:
    LinuxSession();
    ~LinuxSession() override;
    bool hasOtherUsers() const override;

private:
    void readActive();
    void sleepIsNear(sd_bus_message *message);
    void delaySleep();
    void keepDelay(sd_bus_message *answer);
    void allowSleep();

    sd_login_monitor *monitor_ = nullptr;
    Bus bus_;
    int sleepDelay_ = -1; ///< while this file is open, the machine waits a moment before it sleeps
    std::unique_ptr<QSocketNotifier> sessionsChanged_;
};

} // namespace Platform
