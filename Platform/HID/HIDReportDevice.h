#pragma once

#include "Platform/HID/HIDReportStates.h"
#include "Platform/HID/PadModels.h"
#include "Platform/Notifications.h"
#include "Platform/Threads.h"

#include <bitset>

namespace Platform
{

class HIDValueQueue;

/// What the devices of both machines share: elements, values and queues, all made from reports. A machine's
/// own class brings reports in and out.
///
/// Input reports belong to the main thread, all others to the tasks. A device that was open must be closed
/// before it ends, which may then happen on either.
class HIDReportDevice : public HIDInterface, public std::enable_shared_from_this<HIDReportDevice>
{
public:
    /// The properties are those that no report descriptor tells.
    HIDReportDevice(std::span<const quint8> descriptor, QVariantMap properties, QVariantMap parentProperties);

    QVariant property(const QString &key) const override { return properties_.value(key); }
    QVariant parentProperty(const QString &key) const override { return parentProperties_.value(key); }
    const std::vector<HIDElementInfo> &elements() const override { return states_.descriptor().elements; }
    PadInterface padInterface() const override { return padInterface_; }
    void open(std::function<void(ResultCode)> done) override;
    std::unique_ptr<HIDQueue> makeQueue(int depth) override;
    HIDTasks &tasks() override { return tasks_; }
    ResultCode getValue(HIDValue &value) override;
    ResultCode setValue(const HIDValue &value) override;

protected:
    const HIDDescriptor &descriptor() const { return states_.descriptor(); }
    /// A task.
    virtual ResultCode openNow() = 0;
    /// On the main loop, when that went well.
    virtual void didOpen() {}
    /// An input report came. On the main loop only: the queues' handlers are called from here.
    void receive(std::span<const quint8> report);

private:
    friend class HIDValueQueue;

    quint32 vendorID() const { return properties_.value("VendorID").toUInt(); }
    quint32 productID() const { return properties_.value("ProductID").toUInt(); }
    std::vector<quint8> ask(const HIDReport &report);
    bool readSettings(const HIDReport &report);
    void askHowAllStands();
    void followSleep();
    void askForPosition(const HIDReport &report, const HIDElementInfo &element);
    void put(std::span<const HIDValue> changes, bool areInitial);
    void tellQueues();

    QVariantMap properties_;
    QVariantMap parentProperties_;
    HIDReportStates states_;
    const PadInterface padInterface_;
    PadReports padReports_;
    Signal padHasAnswered_;
    HIDTasks tasks_;
    std::function<void(ResultCode)> opened_;
    std::bitset<256> isAsked_; ///< by the ID of an input report
    Observations observations_;
    /// Places are kept and used again: queues come and go while these are walked.
    std::vector<HIDValueQueue *> queues_;
};

} // namespace Platform
