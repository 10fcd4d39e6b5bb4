#pragma once

#include "Platform/HID/HIDTasks.h"
#include "Platform/ResultCode.h"

#include <QVariant>

#include <functional>
#include <memory>
#include <span>
#include <vector>

/// HID devices as the machine gives them. One HID interface is one device here, also where several belong to
/// one piece of hardware.
namespace Platform
{

/// The numbers are part of stored documents.
enum class HIDElementType : qint32 {
    Misc = 1,
    Button = 2,
    Axis = 3,
    ScanCodes = 4,
    Output = 129,
    Feature = 257,
    Collection = 513
};

/// One control, or one collection of controls, as the report descriptor declares it.
struct HIDElementInfo {
    quint32 cookie = 0;
    HIDElementType type = HIDElementType::Misc;
    quint32 usagePage = 0;
    quint32 usage = 0;
    qint32 logicalMinimum = 0;
    qint32 logicalMaximum = 0;
    quint32 size = 0; ///< bits
    quint32 reportID = 0;
    bool relative = false;
    bool wrapping = false;
    bool nonLinear = false;
    bool preferredState = false;
    bool nullState = false;
};

/// A control's value. What fits into 32 bits is an integer; it has a sign when the control's logical minimum
/// is negative. Anything longer is bytes.
struct HIDValue {
    quint32 cookie = 0;
    qint32 integer = 0;
    QByteArray bytes = {};
    bool isInitial = false; ///< the control has not moved: the device tells only now how it stands
};

enum class HIDReportType { Input, Output, Feature };

/// Collects the changes of the elements that were added to it. Made stopped and empty; lives on the main
/// thread.
class HIDQueue
{
public:
    virtual ~HIDQueue() = default;

    virtual void start() = 0;
    virtual void stop() = 0;
    /// Elements can be added while the queue is stopped or runs. Absolute elements give their changes,
    /// relative ones every report that holds them.
    virtual void addElement(quint32 cookie) = 0;
    virtual void removeElement(quint32 cookie) = 0;

    /// The next waiting value. Never waits. When more than the queue's depth wait, the oldest are gone.
    virtual bool takeNext(HIDValue &value) = 0;
    /// Called on the main loop when values wait; never from inside another call to the queue.
    virtual void setHandler(std::function<void()> handler) = 0;
};

/// A request on a USB device's default pipe.
struct USBRequest {
    quint8 requestType = 0;
    quint8 request = 0;
    quint16 value = 0;
    quint16 index = 0;
    std::span<quint8> data;
    quint32 lengthDone = 0;
};

/// What an interface is in a pad, which has several.
enum class PadInterface {
    None,       ///< of another device, or for what is stored in the pad
    Keys,       ///< the one that tells of the pad's keys
    SilentKeys, ///< the same, but in this mode it tells of none, or nobody knows how
    MediaKeys   ///< for stored ones, though it has the usage of the first
};

class HIDInterface
{
public:
    virtual ~HIDInterface() = default;

    /// "VendorID", "ProductID", "VersionNumber", "LocationID", "PrimaryUsagePage", "PrimaryUsage",
    /// "DeviceUsagePairs" (an array of dictionaries with "DeviceUsagePage" and "DeviceUsage"),
    /// "Manufacturer", "Product", "SerialNumber", "Transport". Invalid when the device has none.
    virtual QVariant property(const QString &key) const = 0;
    /// The names that the USB device above this interface gives: "USB Vendor Name", "USB Product Name".
    virtual QVariant parentProperty(const QString &key) const = 0;

    /// Collections first, then inputs, outputs and features; the same descriptor always gives the same
    /// cookies. The element with cookie n is at n - 1.
    virtual const std::vector<HIDElementInfo> &elements() const = 0;
    virtual PadInterface padInterface() const = 0;

    /// Tells later, on the main loop, how it went: success, `resultExclusiveAccess` when another program
    /// holds it or this user may not, or another code.
    virtual void open(std::function<void(ResultCode)> done) = 0;
    virtual void close() = 0;

    virtual std::unique_ptr<HIDQueue> makeQueue(int depth) = 0;

    /// For all that waits for the device, which may take seconds: what follows but for the values of inputs.
    virtual HIDTasks &tasks() = 0;

    /// The element's current value: for inputs the last one reported, for outputs the last one written.
    /// Features are asked of the device. So is the position of an axis that it never reported, but nobody
    /// waits for that: the queues get it as an initial value.
    virtual ResultCode getValue(HIDValue &value) = 0;
    /// Sends the element's whole report, with the last written values of its neighbours.
    virtual ResultCode setValue(const HIDValue &value) = 0;

    /// Reports as they are on the wire, with their ID byte when they have an ID. `length` is the buffer's,
    /// and then the report's.
    virtual ResultCode getReport(HIDReportType type, quint32 id, std::span<quint8> buffer,
                                 size_t &length) = 0;
    virtual ResultCode setReport(HIDReportType type, quint32 id, std::span<const quint8> report) = 0;

    virtual ResultCode sendUSBRequest(USBRequest &request) = 0;
    virtual ResultCode resetUSBDevice() = 0;
};

/// What is written on a device, and how it describes its reports.
struct HIDModel {
    quint16 vendorID = 0;
    quint16 productID = 0;
    QString manufacturer;
    QString product;
    QByteArray descriptor;
    QString serialNumber = {};
    quint16 version = 0x0100;
    QString transport = "USB";
};

/// A device that this program has made, until the object ends. It has one input report, without an ID.
class PublishedHID
{
public:
    virtual ~PublishedHID() = default;
    virtual ResultCode sendReport(std::span<const quint8> report) = 0;
};

/// The devices that are attached.
class HIDSystem
{
public:
    using Handler = std::function<void(const std::shared_ptr<HIDInterface> &)>;

    virtual ~HIDSystem() = default;

    /// Every device that is present is reported as attached once; all reports come on the main loop, after
    /// the caller's current turn. A removal hands over the same object as the attachment.
    virtual void watch(Handler attached, Handler removed) = 0;
    virtual void stopWatching() = 0;

    /// Makes a device that all programs see, this one among them. It has no transport. Null, after a line in
    /// the log, when the machine doesn't allow it.
    virtual std::unique_ptr<PublishedHID> publish(const HIDModel &model) = 0;

    /// What keeps this user from publishing devices, with what to do about it. An attached device that can't
    /// be opened says so in its property "Problem".
    virtual QStringList problems() const = 0;
};

} // namespace Platform
