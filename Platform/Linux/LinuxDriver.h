#pragma once

#include "Platform/Driver.h"

#include <memory>

class QProcess;

namespace Platform
{

class LinuxDesktop;
class LinuxHIDSystem;

/// The kernel's modules `uinput` and `uhid`, and our rule for udev. A tool beside the program sets them up.
class LinuxDriver : public Driver
{
public:
    LinuxDriver(LinuxDesktop &desktop, const LinuxHIDSystem &hid);
    ~LinuxDriver() override;

    State state(bool needsVirtualDevices) override;
    void request(Handler handler) override;
    bool canRequest() const override;
    QString command() const override;

private:
    void endRequest();

    LinuxDesktop &desktop_;
    const LinuxHIDSystem &hid_;
    std::unique_ptr<QProcess> request_;
};

/// What the user is told to do for the rights to pads and to the two modules.
QString adviceOnDriver();

} // namespace Platform
