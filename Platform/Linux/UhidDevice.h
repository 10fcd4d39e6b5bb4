#pragma once

#include "Platform/HID/HID.h"
#include "Platform/HID/HIDDescriptor.h"

#include <mutex>
#include <thread>

namespace Platform
{

/// A HID device that the kernel makes for us.
///
/// Whoever asks it for a report waits until we answer, and our own main thread is among those who ask. So a
/// thread of its own answers.
class UhidDevice : public PublishedHID
{
public:
    static constexpr char node[] = "/dev/uhid";

    /// Null when the kernel doesn't let us; `errno` tells why.
    static std::unique_ptr<UhidDevice> create(const HIDModel &model);
    ~UhidDevice() override;
    /// What the device was made from, by the descriptor that the kernel has of it.
    static QByteArray originalDescriptor(QByteArray descriptor);

    ResultCode sendReport(std::span<const quint8> report) override;

private:
    UhidDevice(int file, const QByteArray &descriptor);
    void serve();
    bool sendInput(std::span<const quint8> report) const;

    const int file_;
    const int endSignal_;
    std::vector<HIDField> distances_;

    std::mutex mutex_;
    std::vector<quint8> state_; ///< the last report, without its distances
    bool hasReported_ = false;
    std::thread server_;
};

} // namespace Platform
