#include "Platform/HID/HIDReportDevice.h"

#include "Platform/Machine.h"

#include <algorithm>
#include <utility>

namespace Platform
{

/// Keeps the newest values when nobody takes them, since these say how the controls stand.
class HIDValueQueue final : public HIDQueue
{
public:
    HIDValueQueue(std::shared_ptr<HIDReportDevice> device, size_t depth)
        : device_(std::move(device)),
          isAdded_(device_->elements().size() + 1),
          values_(std::max<size_t>(depth, 1))
    {
        const auto free = std::ranges::find(device_->queues_, nullptr);
        if (free == device_->queues_.end())
            device_->queues_.push_back(this);
        else
            *free = this;
    }
    ~HIDValueQueue() override { std::ranges::replace(device_->queues_, this, nullptr); }

    void start() override { isRunning_ = true; }
    void stop() override { isRunning_ = false; }

    void addElement(quint32 cookie) override { setAdded(cookie, true); }
    void removeElement(quint32 cookie) override { setAdded(cookie, false); }

    bool takeNext(HIDValue &value) override
    {
        if (count_ == 0)
            return false;
        value = std::move(values_[first_]);
        first_ = (first_ + 1) % values_.size();
        --count_;
        return true;
    }

    void setHandler(std::function<void()> handler) override
    {
        handler_ = handler ? std::make_shared<std::function<void()>>(std::move(handler)) : nullptr;
    }

    void put(std::span<const HIDValue> changes, bool areInitial)
    {
        if (!isRunning_)
            return;
        for (const HIDValue &change : changes) {
            if (!isAdded_[change.cookie])
                continue;
            HIDValue &value = values_[(first_ + count_) % values_.size()];
            value = change;
            value.isInitial = areInitial;
            if (count_ < values_.size())
                ++count_;
            else
                first_ = (first_ + 1) % values_.size();
            isNew_ = true;
        }
    }

    void tell()
    {
        if (!std::exchange(isNew_, false))
            return;
        // The handler may replace itself or end the queue.
        if (const auto handler = handler_)
            (*handler)();
    }

private:
    void setAdded(quint32 cookie, bool isAdded)
    {
        if (cookie > 0 && cookie < isAdded_.size())
            isAdded_[cookie] = isAdded;
    }

    const std::shared_ptr<HIDReportDevice> device_;
    std::vector<bool> isAdded_; ///< by cookie
    std::vector<HIDValue> values_;
    size_t first_ = 0;
    size_t count_ = 0;
    bool isRunning_ = false;
    bool isNew_ = false;
    std::shared_ptr<std::function<void()>> handler_;
};

HIDReportDevice::HIDReportDevice(std::span<const quint8> descriptor, QVariantMap properties,
                                 QVariantMap parentProperties)
    : properties_(std::move(properties)),
      parentProperties_(std::move(parentProperties)),
      states_(trueDescriptor(vendorID(), productID(), descriptor)),
      padInterface_(padInterfaceOf(vendorID(), productID(), states_.descriptor())),
      padReports_(vendorID(), productID(), states_.descriptor())
{
    properties_.insert("ReportDescriptor", QByteArray(reinterpret_cast<const char *>(descriptor.data()),
                                                      qsizetype(descriptor.size())));
    QVariantList pairs;
    for (const HIDUsage &collection : states_.descriptor().topLevelCollections)
        pairs.append(QVariantMap{{"DeviceUsagePage", collection.page}, {"DeviceUsage", collection.usage}});
    if (pairs.isEmpty())
        return;
    const HIDUsage &primary = states_.descriptor().topLevelCollections.front();
    properties_.insert("PrimaryUsagePage", primary.page);
    properties_.insert("PrimaryUsage", primary.usage);
    properties_.insert("DeviceUsagePairs", pairs);
}

std::unique_ptr<HIDQueue> HIDReportDevice::makeQueue(int depth)
{
    return std::make_unique<HIDValueQueue>(shared_from_this(), depth);
}

void HIDReportDevice::open(std::function<void(ResultCode)> done)
{
    opened_ = std::move(done); // what that holds must not end on the other thread
    tasks_.add([self = shared_from_this()] {
        const ResultCode result = self->openNow();
        Machine::current().mainLoop().callLater([self, result] {
            if (result == resultSuccess) {
                self->didOpen();
                self->askHowAllStands();
                self->followSleep();
            }
            if (const auto opened = std::exchange(self->opened_, nullptr))
                opened(result);
        });
    });
}

/// Of pads that know the question.
void HIDReportDevice::askHowAllStands()
{
    const std::span<const quint8> question = padReports_.question();
    if (question.empty())
        return;
    isAsked_.set();
    padReports_.questionWasSent();
    tasks_.add([self = shared_from_this(), question] {
        constexpr double secondsAtMost = 0.2;
        if (self->setReport(HIDReportType::Output, 0, question) == resultSuccess)
            self->padHasAnswered_.wait(secondsAtMost);
    });
}

/// A port may have no power while the machine sleeps, so that nobody tells of the keys that are let go then.
void HIDReportDevice::followSleep()
{
    observations_.clear();
    observations_.observe(Session::asleepChanged, [self = weak_from_this()](const Notification &) {
        const auto device = self.lock(); // it may end on another thread
        if (device && !Machine::current().session().isAsleep())
            device->askHowAllStands();
    });
}

void HIDReportDevice::receive(std::span<const quint8> report)
{
    const PadReports::Input input = padReports_.take(report);
    put(states_.receive(input.report), input.isInitial);
    if (input.isInitial)
        padHasAnswered_.raise();
    if (!input.reportAfterStep.empty())
        put(states_.receive(input.reportAfterStep), false);
    tellQueues();
}

void HIDReportDevice::put(std::span<const HIDValue> changes, bool areInitial)
{
    for (HIDValueQueue *queue : queues_)
        if (queue)
            queue->put(changes, areInitial);
}

void HIDReportDevice::tellQueues()
{
    for (size_t i = 0; i < queues_.size(); ++i)
        if (queues_[i])
            queues_[i]->tell();
}

/// How the elements of a report stand. Empty when the device doesn't say it.
std::vector<quint8> HIDReportDevice::ask(const HIDReport &report)
{
    std::vector<quint8> answer(report.size());
    size_t length = answer.size();
    answer.resize(getReport(report.type, report.id, answer, length) == resultSuccess ? length : 0);
    return answer;
}

bool HIDReportDevice::readSettings(const HIDReport &report)
{
    const std::vector<quint8> answer = ask(report);
    if (!answer.empty())
        states_.replace(report, answer);
    return !answer.empty();
}

/// Many devices report only changes, so a control that nobody moved yet must be asked for: a switch that is
/// ON would else seem to be pressed with the first key of its report. A device is asked once, since some take
/// their time to say that they don't answer.
void HIDReportDevice::askForPosition(const HIDReport &report, const HIDElementInfo &element)
{
    if (element.relative || states_.isKnown(element.cookie) || isAsked_[report.id])
        return;
    isAsked_[report.id] = true;
    tasks_.add([self = shared_from_this(), &report, cookie = element.cookie] {
        const std::vector<quint8> answer = self->ask(report);
        Machine::current().mainLoop().callLater([self, answer, cookie] {
            if (self->states_.isKnown(cookie))
                return; // by a newer report
            self->put(self->states_.receive(self->padReports_.take(answer).report), true);
            self->tellQueues();
        });
    });
}

ResultCode HIDReportDevice::getValue(HIDValue &value)
{
    const HIDReport *report = states_.reportOf(value.cookie);
    if (!report)
        return resultBadArgument;
    if (report->type == HIDReportType::Input)
        askForPosition(*report, elements()[value.cookie - 1]);
    if (report->type == HIDReportType::Feature && !readSettings(*report))
        return resultError;
    states_.getValue(value);
    return resultSuccess;
}

ResultCode HIDReportDevice::setValue(const HIDValue &value)
{
    const HIDReport *report = states_.reportOf(value.cookie);
    if (!report)
        return resultBadArgument;
    if (report->type == HIDReportType::Input)
        return resultUnsupported;
    // The first write of a setting must not clear its neighbours. Devices that don't tell them get zeros.
    if (report->type == HIDReportType::Feature && !states_.isKnown(value.cookie))
        readSettings(*report);
    return setReport(report->type, report->id, states_.setValue(value));
}

} // namespace Platform
