#pragma once

#include "Peribus/ElementOwning.h"

#include <bitset>

/// A control's new value, or one to write to a control: an integer, or bytes when it does not fit into 32
/// bits.
struct HIDValueEvent : Platform::HIDValue {
    Platform::HIDElementType type = Platform::HIDElementType::Misc;
};

/// Writes to a device and reads its settings, for which it waits: only the device's tasks use it, unless a
/// test does.
class HIDWriter
{
public:
    explicit HIDWriter(std::shared_ptr<Platform::HIDInterface> hid) : hid_(std::move(hid)) {}
    virtual ~HIDWriter() = default;

    /// Fills in the present value of the event's cookie.
    virtual bool getValueEvent(HIDValueEvent &event);
    virtual bool setValueEvent(const HIDValueEvent &event);

    Platform::ResultCode getReport(std::span<quint8> buffer, size_t &length, Platform::HIDReportType type,
                                   quint32 id);
    Platform::ResultCode setReport(std::span<const quint8> report, Platform::HIDReportType type, quint32 id);
    /// A request on the default pipe of the USB device, for what no report can set. When it fails the device
    /// is reset and asked once more.
    Platform::ResultCode deviceRequest(Platform::USBRequest &request);

private:
    const std::shared_ptr<Platform::HIDInterface> hid_;
};

/// An attached device. Once opened it is open to its end. Classes for certain devices derive from this: some
/// write certain cookies in ways of their own, some have controls that the device does not declare.
class VXHIDDevice : public Platform::Object, public HIDDevice, public ElementOwning, public UserInfo
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// The device in the class that knows it best, not open yet. Null for a device that is not to be used.
    static std::shared_ptr<VXHIDDevice>
    deviceWithInterface(const std::shared_ptr<Platform::HIDInterface> &hid);

    static HIDDeviceFields fieldsOf(const Platform::HIDInterface &hid);

    /// With a writer of its own when it wants to be written to in a special way.
    explicit VXHIDDevice(std::shared_ptr<Platform::HIDInterface> hid,
                         std::shared_ptr<HIDWriter> writer = nullptr);
    ~VXHIDDevice() override;

    /// Calls back in a later turn of the main loop, when its availability is known.
    void open(std::function<void()> done);
    enum Availability { Open = 1, HeldByAnother = 2, Failed = 3 };
    Availability availability() const { return availability_; }
    /// Why it is not open and what to do about it, for the user. Empty when it is.
    QString problem() const { return hid_->property("Problem").toString(); }

    const std::shared_ptr<Platform::HIDInterface> &hidDevice() const { return hid_; }
    /// Whether it has the keys of a pad, which makes several devices.
    Platform::PadInterface padInterface() const { return hid_->padInterface(); }
    bool hasUsage(quint32 page, quint32 usage) const override;
    void changeIndexTo(quint32 index);
    /// The names that the USB device above this interface gives itself; null when there is none.
    QString usbParentManufacturer() const { return usbParentManufacturer_; }
    QString usbParentProduct() const { return usbParentProduct_; }

    /// The record of this device as it is now, with those of the elements built so far.
    std::shared_ptr<HIDDeviceAttributes> attributes() const;

    /// Called once by the device manager, before the device is announced as added.
    virtual void buildDevice();
    /// The first call builds them.
    Elements elements() override;
    /// Null when there is none. The element lives as long as the device.
    VXHIDElement *elementWithCookie(quint32 cookie);

    void start()
    {
        queue_->start();
        isRunning_ = true;
    }
    void stop()
    {
        queue_->stop();
        isRunning_ = false;
    }
    bool isRunning() const { return isRunning_; }
    void enableElementWithCookie(quint32 cookie) { queue_->addElement(cookie); }
    void disableElementWithCookie(quint32 cookie) { queue_->removeElement(cookie); }

    /// Called when events wait, which `getEvent` then gives one by one. What waits now is thrown away.
    using EventCallback = std::function<void(VXHIDDevice &)>;
    void setEventCallback(EventCallback callback);
    /// From now on all events are thrown away.
    void cancelEventCallback();
    bool getEvent(HIDValueEvent &event);

    /// Fills in how the input with the event's cookie stands.
    bool getInput(HIDValueEvent &event) const;
    /// Writes the value once the device has taken all that came before, but of one light only the last that
    /// waits. When the device does not take it, the log gets the complaint.
    void write(const HIDValueEvent &event, const QString &complaint);
    const std::shared_ptr<HIDWriter> &writer() const { return writer_; }

    QString description() const override;

protected:
    virtual void buildElements() { addElements(hid_->elements()); }
    /// Also for controls that the device has but does not declare.
    void addElements(std::span<const Platform::HIDElementInfo> infos);
    virtual bool shouldAddElement(const HIDElement &) { return true; }

private:
    const std::shared_ptr<Platform::HIDInterface> hid_;
    const std::shared_ptr<HIDWriter> writer_;
    const std::unique_ptr<Platform::HIDQueue> queue_;
    Availability availability_ = Failed;
    bool isRunning_ = false;
    QString usbParentManufacturer_;
    QString usbParentProduct_;

    bool areElementsBuilt_ = false;
    Elements elements_;
    std::vector<VXHIDElement *> elementsByCookie_;
    /// Null when something changed since it was made.
    mutable std::shared_ptr<HIDDeviceAttributes> attributes_;
};

/// Keyboards may declare a key in several reports. Only its first element counts.
class VXHIDKeyboard : public VXHIDDevice
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using VXHIDDevice::VXHIDDevice;

protected:
    bool shouldAddElement(const HIDElement &element) override;

private:
    std::bitset<232> usedUsages_; ///< keys up to the last modifier
};
