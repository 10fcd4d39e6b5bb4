#include "Output/Driver/MasterDriver.h"

#include "Output/Driver/DriverDevice.h"
#include "Output/Driver/ModifierFlags.h"
#include "Output/Driver/VirtualDesktopTask.h"

#include "Platform/Machine.h"

#include <QtEndian>

#include <bitset>
#include <map>
#include <mutex>

using namespace Platform;

namespace
{

/// What a connection holds pressed, by key code, usage or button.
using Held = std::bitset<0x10000>;

/// Answers whether that changes anything: like those of a real device, reports without a change are no
/// events.
bool change(Held &held, quint16 number, bool isPress)
{
    const bool isChange = held[number] != isPress;
    held[number] = isPress;
    return isChange;
}

template <class Release>
void releaseAll(Held &held, Release release)
{
    for (size_t number = held._Find_first(); number < held.size(); number = held._Find_next(number))
        release(quint16(number));
    held.reset();
}

/// The virtual devices of a connection, by their identifiers. Main thread only.
class VirtualDevices
{
public:
    ~VirtualDevices()
    {
        for (const auto &[identifier, device] : devices_)
            device->withdraw();
    }

    /// Takes the place of one with the same identifier.
    ResultCode add(QByteArrayView record, quint64 options)
    {
        constexpr quint32 longestReport = 4096;
        const auto definition = VirtualDeviceDefinition::fromRecord(record);
        if (!definition || definition->reportLength > longestReport)
            return resultBadArgument;
        remove(record);
        const auto device = DriverDevice::publish(*definition, options);
        if (device)
            devices_.emplace(definition->identifier, device);
        return device ? resultSuccess : resultError;
    }

    ResultCode remove(QByteArrayView record)
    {
        if (record.size() < VirtualDeviceDefinition::headLength)
            return resultBadArgument;
        const auto identifier = qFromLittleEndian<quint64>(record.data());
        if (const auto removed = devices_.extract(identifier))
            removed.mapped()->withdraw();
        return resultSuccess;
    }

    ResultCode pass(QByteArrayView record, ResultCode (DriverDevice::*take)(QByteArrayView))
    {
        const auto report = VirtualDeviceReport::fromRecord(record);
        if (!report)
            return resultBadArgument;
        if (const auto found = devices_.find(report->identifier); found != devices_.end())
            return (*found->second.*take)(report->bytes);
        return resultNoDevice;
    }

private:
    std::map<quint64, std::shared_ptr<DriverDevice>> devices_;
};

class Connection : public ServiceConnection
{
public:
    ResultCode call(quint32 method, std::span<const quint64> scalars, QByteArrayView structure) override;

private:
    ResultCode performRecords(quint64 count, QByteArrayView records);
    /// Answers the seconds to wait then, or nothing when the run was cut short.
    std::optional<double> perform(const TaskRecord &record, int run);
    double performKey(const KeyboardTask &task);
    void pause(double seconds, int run);

    void postKey(quint16 keyCode, bool isPress);
    void releaseKeys();
    void releaseButtons();
    void cutShort();

    Desktop &desktop_ = Machine::current().desktop();
    Clock &clock_ = Machine::current().clock();

    std::mutex mutex_; ///< held for one event at a time, never during a pause
    std::atomic<bool> isOpen_ = false;
    std::atomic<int> run_ = 0;
    Signal wasCutShort_;
    bool hasNubs_ = false;
    double secondsAfterKeystroke_ = 0;

    VirtualDevices devices_;
    Held keys_;
    Held consumerKeys_;
    Held buttons_;
    ModifierFlags flags_ = 0;
};

ResultCode Connection::call(quint32 method, std::span<const quint64> scalars, QByteArrayView structure)
{
    const quint64 scalar = scalars.empty() ? 0 : scalars[0];
    if (method == MasterDriver::Open) {
        isOpen_ = isOpen_ || scalar == MasterDriver::openValue;
        return isOpen_ ? resultSuccess : resultBadArgument;
    }
    if (!isOpen_)
        return resultNotOpen;
    switch (method) {
    case MasterDriver::TaskRecords:
        return performRecords(scalar, structure);
    case MasterDriver::AddDevice:
    case MasterDriver::AddDeviceOlderForm:
        return devices_.add(structure, scalar);
    case MasterDriver::RemoveDevice:
        return devices_.remove(structure);
    case MasterDriver::Report:
        return devices_.pass(structure, &DriverDevice::takeReport);
    case MasterDriver::ReportingPolicy:
        return devices_.pass(structure, &DriverDevice::setPolicy);
    }

    const std::lock_guard lock(mutex_);
    switch (method) {
    case MasterDriver::Close:
        isOpen_ = false;
        cutShort();
        return resultSuccess;
    case MasterDriver::ResetKeyboard:
        releaseKeys();
        return resultSuccess;
    case MasterDriver::ResetMouse:
        releaseButtons();
        return resultSuccess;
    case MasterDriver::VirtualNubs:
        hasNubs_ = scalar != 0;
        if (!hasNubs_)
            cutShort();
        return resultSuccess;
    case MasterDriver::ResetDriver:
        cutShort();
        return resultSuccess;
    default:
        return resultUnsupported;
    }
}

ResultCode Connection::performRecords(quint64 count, QByteArrayView records)
{
    if (count > MasterDriver::mostRecords || records.size() != qsizetype(count) * TaskRecord::size)
        return resultBadArgument;

    const int run = run_;
    for (; !records.isEmpty(); records = records.sliced(TaskRecord::size)) {
        const TaskRecord record(records);
        if (isKey(record.type()))
            pause(desktop_.secondsUntilRoomForKeys(1), run);
        const auto seconds = perform(record, run);
        if (!seconds)
            break;
        pause(*seconds, run);
    }
    return resultSuccess;
}

std::optional<double> Connection::perform(const TaskRecord &record, int run)
{
    const std::lock_guard lock(mutex_);
    if (!hasNubs_ || run != run_)
        return {};

    const auto task = taskFromRecord(record);
    if (!task)
        return 0;
    if (const auto *key = std::get_if<KeyboardTask>(&*task))
        return performKey(*key);
    if (const auto *delay = std::get_if<DelayTask>(&*task))
        return double(delay->delayInMilliseconds) / 1000;

    if (const auto *keystrokesDelay = std::get_if<KeystrokesDelayTask>(&*task)) {
        secondsAfterKeystroke_ = double(keystrokesDelay->delayInMilliseconds) / 1000;
    } else if (const auto *button = std::get_if<MouseButtonTask>(&*task)) {
        if (change(buttons_, button->button, button->isPress()))
            desktop_.postButton(button->button, button->isPress());
    } else if (const auto *scroll = std::get_if<ScrollWheelTask>(&*task)) {
        desktop_.postScroll(scroll->deltaAxis1, scroll->deltaAxis2, scroll->deltaAxis3);
    }
    return 0;
}

double Connection::performKey(const KeyboardTask &task)
{
    if (task.type == TaskType::ConsumerKey) {
        if (change(consumerKeys_, task.value, task.isPress()))
            desktop_.postConsumerKey(task.value, task.isPress());
        return 0;
    }
    if (change(keys_, task.value, task.isPress()))
        postKey(task.value, task.isPress());
    return task.type == TaskType::Key ? 0 : secondsAfterKeystroke_; // typed text brings its own pauses
}

void Connection::pause(double seconds, int run)
{
    if (seconds <= 0)
        return;
    const qint64 end = clock_.uptime() + qint64(seconds * 1e9);
    while (run == run_ && clock_.uptime() < end)
        wasCutShort_.wait(double(end - clock_.uptime()) / 1e9);
}

void Connection::postKey(quint16 keyCode, bool isPress)
{
    flags_ = flagsAfterKey(flags_, keyCode, isPress);
    desktop_.postKey({.keyCode = keyCode, .isDown = isPress, .isRepeat = false, .flags = flags_});
}

void Connection::releaseKeys()
{
    releaseAll(keys_, [this](quint16 key) { postKey(key, false); });
    releaseAll(consumerKeys_, [this](quint16 key) { desktop_.postConsumerKey(key, false); });
}

void Connection::releaseButtons()
{
    releaseAll(buttons_, [this](quint16 button) { desktop_.postButton(button, false); });
}

/// Ends the records that another thread may be performing, and releases what they pressed.
void Connection::cutShort()
{
    ++run_;
    wasCutShort_.raise();
    releaseKeys();
    releaseButtons();
}

} // namespace

std::shared_ptr<MasterDriver> MasterDriver::load()
{
    const auto driver = std::make_shared<MasterDriver>();
    Machine::current().services().publish(driver);
    return driver;
}

QVariant MasterDriver::property(const QString &key) const
{
    return key == "IOProviderClass" ? QVariant(QString(className)) : QVariant();
}

ResultCode MasterDriver::open(quint32, std::unique_ptr<ServiceConnection> &connection)
{
    connection = std::make_unique<Connection>();
    return resultSuccess;
}
