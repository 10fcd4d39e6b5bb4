#include "Output/Driver/GXUSBDevicesInterface.h"

#include "Output/Driver/DriverDevice.h"

#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"

#include <QDataStream>

using namespace Platform;

static QByteArray dataOf(const auto &map)
{
    QByteArray data;
    QDataStream stream(&data, QDataStream::WriteOnly);
    stream << map;
    return data;
}

std::unique_ptr<GXUSBDevicesInterface>
GXUSBDevicesInterface::interfaceForSerialNumber(const QString &serialNumber)
{
    auto interface = std::make_unique<GXUSBDevicesInterface>();
    const bool isConnected =
        interface->connect({{"IOProviderClass", DriverDevice::className},
                            {"CVDIdentifier", identifierFromSerialNumber(serialNumber)}});
    return isConnected ? std::move(interface) : nullptr;
}

std::optional<quint32> GXUSBDevicesInterface::getOpenMethodIndex() const { return DriverDevice::Open; }

std::optional<quint32> GXUSBDevicesInterface::getCloseMethodIndex() const { return DriverDevice::Close; }

void GXUSBDevicesInterface::send(quint32 method, QByteArrayView map)
{
    if (const ResultCode result = dataPort()->call(method, {}, map))
        logFailed("kernResult == 0", formatted("0x%08X", result));
}

void GXUSBDevicesInterface::setMaps(const DriverMaps &maps)
{
    send(DriverDevice::KeyboardUsageMap, dataOf(maps.keyboardUsages));
    send(DriverDevice::MouseAccelerationMap, dataOf(maps.acceleration));
    send(DriverDevice::MouseButtonMap, dataOf(maps.buttons));
    send(DriverDevice::MouseAxisMap, dataOf(maps.axes));
}

void GXUSBDevicesInterface::restoreDefaultMaps()
{
    for (const auto method : {DriverDevice::KeyboardUsageMap, DriverDevice::MouseAccelerationMap,
                              DriverDevice::MouseAxisMap, DriverDevice::MouseButtonMap})
        send(method, {});
}

qint32 GXUSBDevicesInterface::pointerResolution() const
{
    return getPropertyWithKey("HIDPointerResolution", isNumber, AskChildren).toInt();
}
