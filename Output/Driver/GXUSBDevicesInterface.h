#pragma once

#include "Output/Driver/DriverMaps.h"
#include "Output/Driver/UserClientInterface.h"

/// Sets the maps of one virtual device in the driver. A failing call writes one log line.
class GXUSBDevicesInterface : public UserClientInterface
{
public:
    /// Null when the device with that serial number is not in this program's driver.
    static std::unique_ptr<GXUSBDevicesInterface> interfaceForSerialNumber(const QString &serialNumber);

    void setMaps(const DriverMaps &maps);
    void restoreDefaultMaps();
    /// Counts in an inch, with 16 bits after the point.
    qint32 pointerResolution() const;

private:
    std::optional<quint32> getOpenMethodIndex() const override;
    std::optional<quint32> getCloseMethodIndex() const override;
    void send(quint32 method, QByteArrayView map);
};
