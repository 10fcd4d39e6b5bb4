#include "Output/Driver/DriverDevice.h"

#include "Platform/Machine.h"

#include <QDataStream>

#include <algorithm>
#include <cmath>

using namespace Platform;

namespace
{

constexpr int longestDistance = 127; ///< in one report

class Connection : public ServiceConnection
{
public:
    explicit Connection(std::shared_ptr<DriverDevice> device) : device_(std::move(device)) {}

    ResultCode call(quint32 method, std::span<const quint64>, QByteArrayView structure) override
    {
        if (method != DriverDevice::Open && method != DriverDevice::Close)
            return isOpen_ ? device_->setMap(method, structure) : resultNotOpen;
        isOpen_ = method == DriverDevice::Open;
        return resultSuccess;
    }

private:
    const std::shared_ptr<DriverDevice> device_;
    bool isOpen_ = false;
};

/// The curve starts at the origin and goes on as it ends.
double speedOnCurve(const QList<QPointF> &curve, double speed)
{
    QPointF from, to;
    for (const QPointF &point : curve) {
        if (point.x() > to.x())
            from = std::exchange(to, point);
        if (to.x() >= speed)
            break;
    }
    if (to.x() <= from.x())
        return 0;
    return from.y() + (speed - from.x()) * (to.y() - from.y()) / (to.x() - from.x());
}

} // namespace

DriverDevice::DriverDevice(const VirtualDeviceDefinition &definition, quint64 options)
    : definition_(definition),
      options_(options),
      policy_(definition.reportLength, VirtualDeviceReport::State),
      taken_(definition.reportLength),
      outgoing_(definition.reportLength)
{
    const HIDDescriptor descriptor =
        parseHIDDescriptor({reinterpret_cast<const quint8 *>(definition.descriptor.data()),
                            static_cast<size_t>(definition.descriptor.size())});
    const HIDReport *report = descriptor.report(HIDReportType::Input, 0);
    if (!report || report->size() > definition.reportLength)
        return;
    for (const HIDField &field : report->fields) {
        if (!field.cookie)
            continue;
        const HIDElementInfo &element = descriptor.elements[field.cookie - 1];
        const auto axis = std::ranges::find(DriverMaps::normalAxes, qint32(element.usage));
        if (field.size == 1)
            switches_.push_back({DriverMaps::usageKey(element.usagePage, element.usage), field.offset});
        else if (field.relative && field.size == 8 && field.offset % 8 == 0 && element.usagePage == 1 &&
                 axis != DriverMaps::normalAxes.end())
            distanceBytes_[size_t(axis - DriverMaps::normalAxes.begin())] = field.offset / 8;
    }
}

// Coming and going

std::shared_ptr<DriverDevice> DriverDevice::publish(const VirtualDeviceDefinition &definition,
                                                    quint64 options)
{
    Machine &machine = Machine::current();
    auto published = machine.hid().publish({.vendorID = quint16(definition.vendorID),
                                            .productID = quint16(definition.productID),
                                            .manufacturer = "Halvex",
                                            .product = definition.name,
                                            .descriptor = definition.descriptor,
                                            .serialNumber = serialNumberFromIdentifier(definition.identifier),
                                            .version = 0,
                                            .transport = {}});
    if (!published)
        return nullptr;
    const auto device = std::make_shared<DriverDevice>(definition, options);
    device->device_ = std::move(published);
    machine.services().publish(device);
    return device;
}

void DriverDevice::withdraw()
{
    device_.reset();
    if (Machine *machine = Machine::existing())
        machine->services().withdraw(shared_from_this());
}

QVariant DriverDevice::property(const QString &key) const
{
    return QVariantMap{{"IOProviderClass", QString(className)},
                       {"CVDIdentifier", definition_.identifier},
                       {"CVDName", definition_.name},
                       {"CVDOptions", options_},
                       {"HIDPointerResolution", qint32(DriverMaps::countsPerInch) << 16}}
        .value(key);
}

ResultCode DriverDevice::open(quint32, std::unique_ptr<ServiceConnection> &connection)
{
    connection = std::make_unique<Connection>(shared_from_this());
    return resultSuccess;
}

// Reports

ResultCode DriverDevice::setPolicy(QByteArrayView policy)
{
    if (policy.size() != policy_.size())
        return resultBadArgument;
    policy_ = policy.toByteArray();
    return resultSuccess;
}

ResultCode DriverDevice::takeReport(QByteArrayView report)
{
    if (report.size() != policy_.size())
        return resultBadArgument;

    // A motion that is as it was is meant again only when the report has nothing else to say.
    const auto hasChanged = [&](size_t i) { return quint8(report[qsizetype(i)]) != taken_[i]; };
    bool hasNews = false;
    for (size_t i = 0; i < taken_.size(); ++i)
        hasNews |=
            policy_.at(qsizetype(i)) == VirtualDeviceReport::Step ? report[qsizetype(i)] != 0 : hasChanged(i);
    Distances distances{};
    for (size_t axis = 0; axis < distances.size(); ++axis) {
        const auto i = distanceBytes_[axis];
        if (i && (policy_.at(qsizetype(*i)) != VirtualDeviceReport::Motion || hasChanged(*i) || !hasNews))
            distances[axis] = qint8(report[qsizetype(*i)]);
    }
    std::ranges::copy(report, taken_.begin());
    hasReported_ = true;
    mapSwitches();
    return send(mapped(distances));
}

/// What an accelerated move has too much for one report follows in others.
ResultCode DriverDevice::send(Distances distances)
{
    ResultCode result = resultNoDevice;
    do {
        const auto longest = std::ranges::max(distances, {}, [](int each) { return std::abs(each); });
        const int reports = std::max(1, (std::abs(longest) + longestDistance - 1) / longestDistance);
        for (size_t axis = 0; axis < distances.size(); ++axis) {
            const int part = distances[axis] / reports;
            distances[axis] -= part;
            if (distanceBytes_[axis])
                outgoing_[*distanceBytes_[axis]] = quint8(part);
        }
        if (device_)
            result = device_->sendReport(outgoing_);
    } while (distances != Distances{});
    return result;
}

// Maps

ResultCode DriverDevice::setMap(quint32 method, QByteArrayView data)
{
    DriverMaps sent;
    QDataStream stream(data.toByteArray());
    const auto take = [&](auto DriverMaps::*map) {
        if (!data.isEmpty())
            stream >> sent.*map;
        if (stream.status() != QDataStream::Ok)
            return resultBadArgument;
        maps_.*map = sent.*map;
        return resultSuccess;
    };
    switch (method) {
    case MouseAccelerationMap:
        return take(&DriverMaps::acceleration);
    case MouseAxisMap:
        return take(&DriverMaps::axes);
    case KeyboardUsageMap:
    case MouseButtonMap:
        break;
    default:
        return resultUnsupported;
    }

    const ResultCode result =
        take(method == MouseButtonMap ? &DriverMaps::buttons : &DriverMaps::keyboardUsages);
    // A button that is held must not stay down as what it no longer acts like.
    std::vector<quint8> before = outgoing_;
    mapSwitches();
    for (const auto &byte : distanceBytes_)
        if (byte)
            before[*byte] = outgoing_[*byte];
    if (hasReported_ && outgoing_ != before)
        send({});
    return result;
}

void DriverDevice::mapSwitches()
{
    outgoing_ = taken_;
    if (maps_.buttons.isEmpty() && maps_.keyboardUsages.isEmpty())
        return;
    for (const Switch &each : switches_)
        outgoing_[each.bit / 8] &= ~(1 << each.bit % 8);
    for (const Switch &each : switches_) {
        if (!(taken_[each.bit / 8] >> each.bit % 8 & 1))
            continue;
        const quint32 action =
            maps_.buttons.value(each.usageKey, maps_.keyboardUsages.value(each.usageKey, each.usageKey));
        if (const auto acting = std::ranges::find(switches_, action, &Switch::usageKey);
            acting != switches_.end())
            outgoing_[acting->bit / 8] |= 1 << acting->bit % 8;
    }
}

DriverDevice::Distances DriverDevice::mapped(const Distances &distances)
{
    Distances result{};
    for (size_t from = 0; from < distances.size(); ++from) {
        const qint32 usage = maps_.axes.value(qsizetype(from));
        for (size_t to = 0; to < distances.size(); ++to) {
            if (usage == DriverMaps::normalAxes.at(qsizetype(to)))
                result[to] += distances[from];
            else if (usage == -DriverMaps::normalAxes.at(qsizetype(to)))
                result[to] -= distances[from];
        }
    }
    accelerate(result[0], result[1]);
    return result;
}

void DriverDevice::accelerate(int &x, int &y)
{
    if (maps_.acceleration.isEmpty() || (x == 0 && y == 0))
        return;
    constexpr double mostGain = 100;
    const double counts = std::hypot(x, y);
    const double speed =
        speedOnCurve(maps_.acceleration, counts * DriverMaps::reportsPerSecond / DriverMaps::countsPerInch);
    const double gain = speed * DriverMaps::pointsPerInch / DriverMaps::reportsPerSecond / counts;
    fraction_ += QPointF(x, y) * (gain > 0 ? std::min(gain, mostGain) : 0);
    x = qRound(fraction_.x());
    y = qRound(fraction_.y());
    fraction_ -= QPointF(x, y);
}
