#pragma once

#include "Platform/Services.h"

/// The service that turns task records into input of the user's desktop, and makes the virtual devices. It
/// lives in the program that uses it.
///
/// Each connection is a keyboard and a mouse of its own. A call with records returns when they are performed,
/// pauses included; calls from other threads don't wait for that, and those that stop or reset the driver cut
/// it short.
class MasterDriver : public Platform::Service
{
public:
    static constexpr char className[] = "com_halvex_Gantrix_MasterDriver";

    enum Method : quint32 {
        Open = 0,
        Close = 1,
        TaskRecords = 3,
        ResetKeyboard = 15,
        ResetMouse = 16,
        AddDeviceOlderForm = 20,
        RemoveDevice = 21,
        Report = 22,
        ReportingPolicy = 23,
        VirtualNubs = 24,
        ResetDriver = 25,
        AddDevice = 27
    };
    static constexpr quint64 openValue = 0x47545831;
    static constexpr quint64 allNubs = 0x3B;
    static constexpr quint64 mostRecords = 256;

    /// Publishes the program's driver.
    static std::shared_ptr<MasterDriver> load();

    QVariant property(const QString &key) const override;
    Platform::ResultCode open(quint32 type,
                              std::unique_ptr<Platform::ServiceConnection> &connection) override;
};
