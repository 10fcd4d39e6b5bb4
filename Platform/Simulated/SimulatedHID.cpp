#include "Platform/Simulated/SimulatedHID.h"

#include "Platform/HID/HIDReportDevice.h"
#include "Platform/Simulated/SimulatedMachine.h"

#include <algorithm>
#include <atomic>
#include <mutex>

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

    void unplug()
    {
        const std::lock_guard lock(mutex_);
        device_ = nullptr;
    }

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

    ResultCode openNow() override
    {
        return reach([this](SimulatedHID &device) {
            isOpen_ = device.openResult == resultSuccess;
            return device.openResult;
        });
    }
    void close() override { isOpen_ = false; }

    ResultCode getReport(HIDReportType type, quint32 id, std::span<quint8> buffer, size_t &length) override
    {
        return reachOpen([&](SimulatedHID &device) {
            const HIDReport *report = device.states_.descriptor().report(type, id);
            if (!report)
                return resultUnsupported;
            const std::span<const quint8> answer = device.states_.bytesOf(*report);
            length = std::min<size_t>(answer.size(), buffer.size());
            std::copy_n(answer.begin(), length, buffer.begin());
            return resultSuccess;
        });
    }

    ResultCode setReport(HIDReportType type, quint32, std::span<const quint8> report) override
    {
        return reachOpen([&](SimulatedHID &device) {
            device.written_.push_back({device.machine_.clock().now(), type, bytesOf(report)});
            if (device.writeResult != resultSuccess)
                return device.writeResult;
            device.keep(type, report);
            device.answer(report);
            return resultSuccess;
        });
    }

    ResultCode sendUSBRequest(USBRequest &request) override
    {
        return reach([&](SimulatedHID &device) {
            device.requests_.push_back({device.machine_.clock().now(), request.requestType, request.request,
                                        request.value, request.index, bytesOf(request.data)});
            request.lengthDone = static_cast<quint32>(request.data.size());
            return device.answerRequest ? device.answerRequest(request) : resultSuccess;
        });
    }

    ResultCode resetUSBDevice() override
    {
        return reach([](SimulatedHID &device) {
            device.requests_.push_back({device.machine_.clock().now()});
            return resultSuccess;
        });
    }

private:
    /// Takes the device's time, and then what it answers.
    ResultCode reach(const std::function<ResultCode(SimulatedHID &)> &answer)
    {
        std::unique_lock lock(mutex_);
        if (device_ && device_->secondsToAnswer > 0) {
            const double seconds = device_->secondsToAnswer;
            lock.unlock();
            Machine::current().clock().sleep(seconds);
            lock.lock();
        }
        return device_ ? answer(*device_) : resultNoDevice;
    }
    ResultCode reachOpen(const std::function<ResultCode(SimulatedHID &)> &answer)
    {
        return reach([&](SimulatedHID &device) { return isOpen_ ? answer(device) : resultNotOpen; });
    }

    std::mutex mutex_;     ///< people use the simulated machine too, with threads that run freely
    SimulatedHID *device_; ///< null once it is unplugged
    std::atomic<bool> isOpen_ = false;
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
    if (connection_ && hasPower)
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
