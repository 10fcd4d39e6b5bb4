#pragma once

#include "Output/Driver/DriverMaps.h"
#include "Output/Driver/VirtualDeviceRecords.h"

#include "Platform/HID/HIDDescriptor.h"
#include "Platform/Services.h"

/// A virtual device in the driver. It passes the reports on to the machine's device, by the reporting policy
/// and through the maps, and is the service through which the maps are set. Main thread only.
class DriverDevice : public Platform::Service, public std::enable_shared_from_this<DriverDevice>
{
public:
    static constexpr char className[] = "com_halvex_Gantrix_GXUSBDevices";

    /// Each map comes as `QDataStream` writes its member of `DriverMaps`; without data it is the normal one.
    enum Method : quint32 {
        Open,
        Close,
        KeyboardUsageMap,
        MouseAccelerationMap,
        MouseButtonMap,
        MouseAxisMap
    };

    /// Null when the machine makes no such device.
    static std::shared_ptr<DriverDevice> publish(const VirtualDeviceDefinition &definition, quint64 options);
    DriverDevice(const VirtualDeviceDefinition &definition, quint64 options);
    /// The device disappears, whoever still has the service.
    void withdraw();

    Platform::ResultCode setPolicy(QByteArrayView policy);
    Platform::ResultCode takeReport(QByteArrayView report);
    Platform::ResultCode setMap(quint32 method, QByteArrayView data);

    QVariant property(const QString &key) const override;
    Platform::ResultCode open(quint32 type,
                              std::unique_ptr<Platform::ServiceConnection> &connection) override;

private:
    /// For X, Y, Z and the wheel.
    using Distances = std::array<int, 4>;
    struct Switch {
        quint32 usageKey;
        quint32 bit;
    };

    Distances mapped(const Distances &distances);
    void accelerate(int &x, int &y);
    void mapSwitches();
    Platform::ResultCode send(Distances distances);

    const VirtualDeviceDefinition definition_;
    const quint64 options_;
    std::unique_ptr<Platform::PublishedHID> device_;
    std::vector<Switch> switches_;
    std::array<std::optional<size_t>, 4> distanceBytes_;

    QByteArray policy_;
    DriverMaps maps_;
    std::vector<quint8> taken_; ///< the last report as it came
    std::vector<quint8> outgoing_;
    bool hasReported_ = false;
    QPointF fraction_; ///< of accelerated moves, which waits for the next
};
