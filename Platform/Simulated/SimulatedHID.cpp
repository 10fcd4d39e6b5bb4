#include "Platform/Simulated/SimulatedHID.h"

#include "Platform/HID/HIDReportDevice.h"
#include "Platform/Simulated/SimulatedMachine.h"

#include <algorithm>

namespace Platform
{
namespace
{

std::span<const quint8> spanOf(const QByteArray &bytes)
{
    return {reinterpret_cast<const quint8 *>(bytes.constData()), static_cast<size_t>(bytes.size())};
}

QByteArray bytesOf(std::span<const quint8> span)
{
    return {reinterpret_cast<const char *>(span.data()), static_cast<qsizetype>(span.size())};
}

QVariantMap propertiesOf(const HIDModel &model, quint32 location)
{
    return {{"VendorID", model.vendorID},         {"ProductID", model.productID},
            {"VersionNumber", model.version},     {"LocationID", location},
            {"Manufacturer", model.manufacturer}, {"Product", model.product},
            {"SerialNumber", model.serialNumber}, {"Transport", model.transport}};
}

QVariantMap parentPropertiesOf(const HIDModel &model)
{
    if (model.transport != "USB")
        return {};
    return {{"USB Vendor Name", model.manufacturer}, {"USB Product Name", model.product}};
}

} // namespace

/// The device as the program has it while it is attached. The program may keep it for longer.
class SimulatedHIDConnection final : public HIDReportDevice
{
public:
    SimulatedHIDConnection(SimulatedHID &device, quint32 location)
        : HIDReportDevice(spanOf(device.model_.descriptor), propertiesOf(device.model_, location),
                          parentPropertiesOf(device.model_)),
          device_(&device)
    {
    }

    void unplug() { device_ = nullptr; }

    QVariant property(const QString &key) const override
    {
        if (key == "Problem" && device_ && device_->openResult != resultSuccess)
            return "You may not use " + device_->model_.product + ".";
        return HIDReportDevice::property(key);
    }

    void send(const QByteArray &report)
    {
        if (!isOpen_)
            return;
        device_->machine_.mainLoop().callLater([connection = weak_from_this(), report] {
            const auto open = std::static_pointer_cast<SimulatedHIDConnection>(connection.lock());
            if (open && open->isOpen_)
                open->receive(spanOf(report));
        });
    }

    ResultCode open() override
    {
        if (!device_)
            return resultNoDevice;
        if (device_->openResult == resultSuccess && !std::exchange(isOpen_, true))
            didOpen();
        return device_->openResult;
    }
    void close() override { isOpen_ = false; }

    ResultCode getReport(HIDReportType type, quint32 id, std::span<quint8> buffer, size_t &length) override
    {
        if (const ResultCode result = usable(); result != resultSuccess)
            return result;
        const HIDReport *report = device_->states_.descriptor().report(type, id);
        if (!report)
            return resultUnsupported;
        const std::span<const quint8> answer = device_->states_.bytesOf(*report);
        length = std::min<size_t>(answer.size(), buffer.size());
        std::copy_n(answer.begin(), length, buffer.begin());
        return resultSuccess;
    }

    ResultCode setReport(HIDReportType type, quint32, std::span<const quint8> report) override
    {
        if (const ResultCode result = usable(); result != resultSuccess)
            return result;
        device_->written_.push_back({device_->machine_.clock().now(), type, bytesOf(report)});
        if (device_->writeResult != resultSuccess)
            return device_->writeResult;
        device_->keep(type, report);
        device_->answer(report);
        return resultSuccess;
    }

    ResultCode sendUSBRequest(USBRequest &request) override
    {
        if (!device_)
            return resultNoDevice;
        device_->requests_.push_back({device_->machine_.clock().now(), request.requestType, request.request,
                                      request.value, request.index, bytesOf(request.data)});
        request.lengthDone = static_cast<quint32>(request.data.size());
        return device_->answerRequest ? device_->answerRequest(request) : resultSuccess;
    }

    ResultCode resetUSBDevice() override
    {
        if (!device_)
            return resultNoDevice;
        device_->requests_.push_back({device_->machine_.clock().now()});
        return resultSuccess;
    }

private:
    ResultCode usable() const
    {
        if (!device_)
            return resultNoDevice;
        return isOpen_ ? resultSuccess : resultNotOpen;
    }

    SimulatedHID *device_; ///< null once it is unplugged
    bool isOpen_ = false;
};

class SimulatedHIDSystem::Published : public PublishedHID
{
public:
    explicit Published(const std::shared_ptr<SimulatedHID> &device) : device_(device)
    {
        device->attach(0);
        record(*device, "appears");
    }

    ~Published() override
    {
        if (const auto device = device_.lock()) {
            record(*device, "goes");
            std::erase(device->machine_.hid().published_, device);
        }
    }

    ResultCode sendReport(std::span<const quint8> report) override
    {
        const auto device = device_.lock();
        if (!device)
            return resultNoDevice;
        for (const HIDValue &change : device->sendReport(bytesOf(report))) {
            const HIDElementInfo &element = device->states_.descriptor().elements[change.cookie - 1];
            if (change.integer || !element.relative)
                record(*device,
                       QString::asprintf("%02X:%02X %d", element.usagePage, element.usage, change.integer));
        }
        return resultSuccess;
    }

private:
    static void record(SimulatedHID &device, const QString &event)
    {
        device.machine_.desktop().record(device.model_.product + " " + event);
    }

    const std::weak_ptr<SimulatedHID> device_;
};

std::unique_ptr<PublishedHID> SimulatedHIDSystem::publish(const HIDModel &model)
{
    return std::make_unique<Published>(
        published_.emplace_back(std::make_shared<SimulatedHID>(machine_, model)));
}

QStringList SimulatedHIDSystem::problems() const { return {}; }

SimulatedHID::SimulatedHID(SimulatedMachine &machine, const HIDModel &model)
    : machine_(machine),
      model_(model),
      states_(trueDescriptor(model.vendorID, model.productID, spanOf(model.descriptor)))
{
}

SimulatedHID::~SimulatedHID() { detach(); }

void SimulatedHID::attach(quint32 location)
{
    if (connection_)
        return;
    connection_ = std::make_shared<SimulatedHIDConnection>(*this, location);
    machine_.hid().add(connection_);
}

void SimulatedHID::detach()
{
    if (!connection_)
        return;
    connection_->unplug();
    machine_.hid().remove(std::exchange(connection_, nullptr));
}

std::span<const HIDValue> SimulatedHID::sendReport(const QByteArray &report)
{
    if (connection_)
        connection_->send(report);
    return states_.receive(spanOf(report));
}

void SimulatedHID::setFeatureReport(const QByteArray &report)
{
    keep(HIDReportType::Feature, spanOf(report));
}

void SimulatedHID::keep(HIDReportType type, std::span<const quint8> bytes)
{
    const HIDDescriptor &descriptor = states_.descriptor();
    const quint32 id = descriptor.hasReportIDs && !bytes.empty() ? bytes[0] : 0;
    if (const HIDReport *report = descriptor.report(type, id))
        states_.replace(*report, bytes);
}

void SimulatedHID::answer(std::span<const quint8> written)
{
    const HIDDescriptor &descriptor = states_.descriptor();
    const auto question = PadReports(model_.vendorID, model_.productID, descriptor).question();
    if (!answersQuestion || question.empty() || !std::ranges::equal(written, question))
        return;
    QByteArray report = bytesOf(states_.bytesOf(*descriptor.report(HIDReportType::Input, 0)));
    report[PadReports::flagsByte] |= PadReports::answerFlag;
    connection_->send(report);
}

void SimulatedHID::set(quint32 usagePage, quint32 usage, qint32 value)
{
    for (const HIDElementInfo &element : states_.descriptor().elements) {
        const HIDReport *report = states_.reportOf(element.cookie);
        if (element.usagePage != usagePage || element.usage != usage || !report ||
            report->type != HIDReportType::Input)
            continue;
        sendReport(bytesOf(states_.setValue({element.cookie, value, {}})));
        if (element.relative)
            states_.setValue({element.cookie, 0, {}});
        return;
    }
    qFatal("The simulated device has no such control");
}

} // namespace Platform
