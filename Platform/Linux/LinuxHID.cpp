#include "Platform/Linux/LinuxHID.h"

#include "Platform/Bundle.h"
#include "Platform/HID/HIDReportDevice.h"
#include "Platform/Linux/LinuxDriver.h"
#include "Platform/Linux/UhidDevice.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"

#include <QFile>
#include <QSocketNotifier>

#include <fcntl.h>
#include <linux/hidraw.h>
#include <linux/input.h>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <utility>

namespace Platform
{
namespace
{

/// Makes a call that the device may hold up, and answers its error; 0 when it went well.
int errorOf(const std::function<int()> &call)
{
    int error = 0;
    Machine::current().threads().callOutside([&] { error = call() < 0 ? errno : 0; });
    return error;
}

ResultCode resultOf(int error)
{
    switch (error) {
    case 0:
        return resultSuccess;
    case EACCES:
    case EPERM:
    case EBUSY:
        return resultExclusiveAccess;
    case ENODEV:
    case ENXIO:
    case ENOENT:
        return resultNoDevice;
    default:
        return resultError;
    }
}

QString attribute(udev_device *device, const char *name)
{
    return device ? QString::fromUtf8(udev_device_get_sysattr_value(device, name)).trimmed() : QString();
}

QString transportOf(uint bus)
{
    switch (bus) {
    case BUS_USB:
        return "USB";
    case BUS_BLUETOOTH:
        return "Bluetooth";
    case BUS_I2C:
        return "I2C";
    case BUS_SPI:
        return "SPI";
    default:
        return {}; // made by a program
    }
}

/// The bus in the upper byte and then a digit for each hub on the way to the device, which is the last one's
/// port.
quint32 locationOf(udev_device *usbDevice)
{
    quint32 location = (attribute(usbDevice, "busnum").toUInt() & 0x7F) << 24;
    int shift = 20;
    for (const QString &port : attribute(usbDevice, "devpath").split('.')) {
        if (shift >= 0)
            location |= (port.toUInt() & 0xF) << shift;
        shift -= 4;
    }
    return location;
}

/// What one `hidraw` node is and where it belongs.
struct Description {
    QByteArray node;
    QByteArray usbNode; ///< of the USB device above; empty when there is none
    int usbInterface = -1;
    QByteArray reportDescriptor;
    QVariantMap properties;
    QVariantMap parentProperties;
};

/// While the kernel sets a USB device up, nobody can read its attributes. By the time that `udev` tells of an
/// interface, it has read them itself.
Description describe(udev_device *device)
{
    Description result;
    result.node = udev_device_get_devnode(device);

    // The parents are borrowed from the device.
    udev_device *hid = udev_device_get_parent_with_subsystem_devtype(device, "hid", nullptr);
    udev_device *usbInterface = udev_device_get_parent_with_subsystem_devtype(device, "usb", "usb_interface");
    udev_device *usb = udev_device_get_parent_with_subsystem_devtype(device, "usb", "usb_device");
    if (!hid)
        return result;

    QFile descriptor(QFile::decodeName(udev_device_get_syspath(hid)) + "/report_descriptor");
    if (descriptor.open(QIODevice::ReadOnly))
        result.reportDescriptor = descriptor.readAll();

    const auto hidProperty = [hid](const char *name) {
        return QString::fromUtf8(udev_device_get_property_value(hid, name));
    };
    const QStringList id = hidProperty("HID_ID").split(':'); // bus, vendor and product
    const uint bus = id.value(0).toUInt(nullptr, 16);
    const uint productID = id.value(2).toUInt(nullptr, 16);
    const QString serialNumber = hidProperty("HID_UNIQ");
    QVariantMap &properties = result.properties;
    properties["Transport"] = transportOf(bus);
    properties["VendorID"] = id.value(1).toUInt(nullptr, 16);
    properties["ProductID"] = productID;
    properties["SerialNumber"] = serialNumber;
    properties["Product"] = hidProperty("HID_NAME");
    if (bus == BUS_VIRTUAL) {
        properties["Manufacturer"] = hidProperty("HID_PHYS"); // such a device has no other place for it
        result.reportDescriptor = UhidDevice::originalDescriptor(result.reportDescriptor);
    }

    // What a Bluetooth device has above it is the computer's adapter.
    if (bus != BUS_USB || !usb) {
        // Without a port, the end of its address tells a device apart.
        properties["LocationID"] = QString(serialNumber).remove(':').right(6).toUInt(nullptr, 16);
        return result;
    }
    properties["LocationID"] = locationOf(usb);
    if (attribute(usb, "idProduct").toUInt(nullptr, 16) != productID)
        return result; // a wireless device, whose receiver has other names

    result.usbNode = udev_device_get_devnode(usb);
    result.usbInterface = attribute(usbInterface, "bInterfaceNumber").toInt(nullptr, 16);
    properties["VersionNumber"] = attribute(usb, "bcdDevice").toUInt(nullptr, 16);
    const QString manufacturer = attribute(usb, "manufacturer");
    const QString product = attribute(usb, "product");
    if (!manufacturer.isEmpty())
        properties["Manufacturer"] = result.parentProperties["USB Vendor Name"] = manufacturer;
    if (!product.isEmpty())
        properties["Product"] = result.parentProperties["USB Product Name"] = product;
    return result;
}

/// A file that is closed when this ends.
class OpenFile
{
public:
    OpenFile() = default;
    explicit OpenFile(const QByteArray &path) : file_(::open(path, O_RDWR | O_NONBLOCK | O_CLOEXEC)) {}
    OpenFile(OpenFile &&other) noexcept : file_(std::exchange(other.file_, -1)) {}
    OpenFile &operator=(OpenFile &&other) noexcept
    {
        std::swap(file_, other.file_);
        return *this;
    }
    ~OpenFile()
    {
        if (file_ >= 0)
            ::close(file_);
    }

    explicit operator bool() const { return file_ >= 0; }
    int get() const { return file_; }

private:
    int file_ = -1;
};

class LinuxHIDDevice final : public HIDReportDevice
{
public:
    explicit LinuxHIDDevice(const Description &description)
        : HIDReportDevice({reinterpret_cast<const quint8 *>(description.reportDescriptor.data()),
                           static_cast<size_t>(description.reportDescriptor.size())},
                          description.properties, description.parentProperties),
          description_(description)
    {
        for (const HIDReport &report : descriptor().reports)
            if (report.type == HIDReportType::Input)
                buffer_.resize(std::max<size_t>(buffer_.size(), report.size()));
    }

    const Description &description() const { return description_; }
    /// Calls on the main loop if it was refused and can be opened now.
    void callIfAllowed(std::function<void()> call);

    bool isOfPadsVendor() const { return property("VendorID") == vendorOfPads; }
    bool needsRuleOfKeyboards() const
    {
        const QVariant usage = property("PrimaryUsage");
        return property("PrimaryUsagePage") == 0x01 &&
               (usage == 0x06 || (usage == 0x07 && !isOfPadsVendor()));
    }
    bool isRefusedPad() const
    {
        const int error = errorToMend();
        return (error == EACCES || error == EPERM) && isOfPadsVendor() && !needsRuleOfKeyboards();
    }

    QVariant property(const QString &key) const override
    {
        if (const int error = key == "Problem" ? errorToMend() : 0)
            return adviceForDeviceNode(property("Product").toString(), QFile::decodeName(description_.node),
                                       error, needsRuleOfKeyboards());
        return HIDReportDevice::property(key);
    }

    void close() override;
    ResultCode getReport(HIDReportType type, quint32 id, std::span<quint8> buffer, size_t &length) override;
    ResultCode setReport(HIDReportType type, quint32 id, std::span<const quint8> report) override;
    ResultCode sendUSBRequest(USBRequest &request) override;
    ResultCode resetUSBDevice() override;

private:
    ResultCode openNow() override;
    void didOpen() override;
    void readReports();
    /// Whether it could not be opened, in a way that the user can mend.
    bool wasRefused() const { return openError_ == EACCES || openError_ == EPERM || openError_ == ENOENT; }
    /// Why it isn't open. When the user is back the rights are too, and it will be replaced in a moment.
    int errorToMend() const
    {
        const bool isAllowedNow = wasRefused() && ::access(description_.node, R_OK | W_OK) == 0;
        return isAllowedNow ? 0 : int(openError_);
    }
    bool sendThroughNode(USBRequest &request, ResultCode &result);

    const Description description_;
    OpenFile file_; ///< the tasks open and close it, and meanwhile the main thread reads it
    std::atomic<int> openError_ = 0;
    std::unique_ptr<QSocketNotifier> notifier_; ///< while it is open
    std::vector<quint8> buffer_;
};

ResultCode LinuxHIDDevice::openNow()
{
    openError_ = errorOf([this] {
        file_ = OpenFile(description_.node);
        return file_.get();
    });
    return resultOf(openError_);
}

void LinuxHIDDevice::callIfAllowed(std::function<void()> call)
{
    tasks().add(
        [self = std::static_pointer_cast<LinuxHIDDevice>(shared_from_this()), call = std::move(call)] {
            if (self->wasRefused() && !errorOf([&] { return OpenFile(self->description_.node).get(); }))
                Machine::current().mainLoop().callLater(call);
        });
}

void LinuxHIDDevice::didOpen()
{
    notifier_ = std::make_unique<QSocketNotifier>(file_.get(), QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, notifier_.get(),
                     [this] { readReports(); });
}

void LinuxHIDDevice::close()
{
    if (!notifier_)
        return;
    notifier_->setEnabled(false);
    notifier_.release()->deleteLater(); // this may be a call from it
    tasks().add([self = std::static_pointer_cast<LinuxHIDDevice>(shared_from_this())] {
        errorOf([&self] {
            self->file_ = {};
            return 0;
        });
    });
}

void LinuxHIDDevice::readReports()
{
    const auto self = shared_from_this(); // whoever hears of a value may let go of the device
    while (notifier_) {
        const ssize_t length = ::read(file_.get(), buffer_.data(), buffer_.size());
        if (length > 0) {
            receive({buffer_.data(), static_cast<size_t>(length)});
            continue;
        }
        // The removal of an unplugged device is reported by itself; until then its node would wake us for
        // ever.
        if (length == 0 || (errno != EAGAIN && errno != EINTR))
            notifier_->setEnabled(false);
        return;
    }
}

// The kernel wants the report's ID in front of every report, also a 0, which is not on the wire.

ResultCode LinuxHIDDevice::getReport(HIDReportType type, quint32 id, std::span<quint8> buffer, size_t &length)
{
    if (!file_)
        return resultNotOpen;
    // The whole report, also for a shorter buffer: else nobody could tell whether the 0 is there.
    const HIDReport *report = descriptor().report(type, id);
    const size_t described = report ? report->size() : 0;
    std::vector<quint8> answer(std::max(buffer.size(), described) + (id ? 0 : 1));
    if (answer.empty())
        return resultBadArgument;
    answer[0] = static_cast<quint8>(id);
    const auto size = answer.size();
    const unsigned long request = type == HIDReportType::Input    ? HIDIOCGINPUT(size)
                                  : type == HIDReportType::Output ? HIDIOCGOUTPUT(size)
                                                                  : HIDIOCGFEATURE(size);
    int received = 0;
    const auto ask = [&] { return received = ::ioctl(file_.get(), request, answer.data()); };
    if (const int error = errorOf(ask))
        return resultOf(error);

    // USB devices answer with the 0, some others without.
    const size_t extra = id == 0 && static_cast<size_t>(received) > described ? 1 : 0;
    length = std::min(static_cast<size_t>(received) - extra, buffer.size());
    std::copy_n(answer.begin() + extra, length, buffer.begin());
    return resultSuccess;
}

ResultCode LinuxHIDDevice::setReport(HIDReportType type, quint32 id, std::span<const quint8> report)
{
    if (!file_)
        return resultNotOpen;
    if (type == HIDReportType::Input)
        return resultUnsupported;
    std::vector<quint8> data;
    data.reserve(report.size() + 1);
    if (id == 0)
        data.push_back(0);
    data.insert(data.end(), report.begin(), report.end());
    return resultOf(errorOf([&] {
        return type == HIDReportType::Output ? int(::write(file_.get(), data.data(), data.size()))
                                             : ::ioctl(file_.get(), HIDIOCSFEATURE(data.size()), data.data());
    }));
}

/// The kernel's own driver holds the interface and lets nobody else send requests to it, but passes on those
/// that carry reports.
bool LinuxHIDDevice::sendThroughNode(USBRequest &request, ResultCode &result)
{
    constexpr quint8 toInterface = 0x21;
    constexpr quint8 fromInterface = 0xA1;
    constexpr quint8 getReportRequest = 0x01;
    constexpr quint8 setReportRequest = 0x09;

    const int kind = (request.value >> 8) - 1;
    const quint32 id = request.value & 0xFF;
    if (request.index != description_.usbInterface || kind < 0 || kind > 2)
        return false;
    const auto type = static_cast<HIDReportType>(kind);
    if (request.requestType == toInterface && request.request == setReportRequest) {
        result = setReport(type, id, request.data);
        request.lengthDone = result == resultSuccess ? static_cast<quint32>(request.data.size()) : 0;
        return true;
    }
    if (request.requestType == fromInterface && request.request == getReportRequest) {
        size_t length = 0;
        result = getReport(type, id, request.data, length);
        request.lengthDone = static_cast<quint32>(length);
        return true;
    }
    return false;
}

ResultCode LinuxHIDDevice::sendUSBRequest(USBRequest &request)
{
    if (description_.usbNode.isEmpty())
        return resultUnsupported;
    if (ResultCode result = resultSuccess; sendThroughNode(request, result))
        return result;

    constexpr quint32 longestWait = 1000; // milliseconds
    const OpenFile device(description_.usbNode);
    if (!device)
        return resultOf(errno);
    usbdevfs_ctrltransfer transfer{request.requestType,
                                   request.request,
                                   request.value,
                                   request.index,
                                   static_cast<quint16>(request.data.size()),
                                   longestWait,
                                   request.data.data()};
    int done = 0;
    const int error = errorOf([&] { return done = ::ioctl(device.get(), USBDEVFS_CONTROL, &transfer); });
    request.lengthDone = std::max(done, 0);
    return resultOf(error);
}

ResultCode LinuxHIDDevice::resetUSBDevice()
{
    if (description_.usbNode.isEmpty())
        return resultUnsupported;
    const OpenFile device(description_.usbNode);
    return device ? resultOf(errorOf([&] { return ::ioctl(device.get(), USBDEVFS_RESET); }))
                  : resultOf(errno);
}

} // namespace

LinuxHIDSystem::LinuxHIDSystem(MainLoop &mainLoop) : HIDPresence(mainLoop), udev_(udev_new()) {}

LinuxHIDSystem::~LinuxHIDSystem() = default;

void LinuxHIDSystem::watch(Handler attached, Handler removed)
{
    if (udev_ && !monitor_) {
        startMonitor(); // first, so that no device can slip in between
        findDevices();
        // The rights to what was plugged in meanwhile come without an event.
        observations_.observe(Session::activeChanged, [this](const Notification &) {
            if (Machine::current().session().isActive())
                for (const auto &device : devices())
                    replaceIfAllowed(device);
        });
    }
    HIDPresence::watch(std::move(attached), std::move(removed));
}

void LinuxHIDSystem::startMonitor()
{
    monitor_.reset(udev_monitor_new_from_netlink(udev_.get(), "udev"));
    if (!monitor_)
        return;
    udev_monitor_filter_add_match_subsystem_devtype(monitor_.get(), "hidraw", nullptr);
    udev_monitor_filter_add_match_subsystem_devtype(monitor_.get(), "misc", nullptr); // uinput and uhid
    udev_monitor_enable_receiving(monitor_.get());
    notifier_ = std::make_unique<QSocketNotifier>(udev_monitor_get_fd(monitor_.get()), QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, notifier_.get(),
                     [this] { handleChange(); });
}

void LinuxHIDSystem::findDevices()
{
    const Owned<udev_enumerate> search(udev_enumerate_new(udev_.get()));
    udev_enumerate_add_match_subsystem(search.get(), "hidraw");
    // The others have yet to get their rights; the monitor tells when they have.
    udev_enumerate_add_match_is_initialized(search.get());
    udev_enumerate_scan_devices(search.get());
    for (udev_list_entry *entry = udev_enumerate_get_list_entry(search.get()); entry;
         entry = udev_list_entry_get_next(entry)) {
        const Owned<udev_device> device(
            udev_device_new_from_syspath(udev_.get(), udev_list_entry_get_name(entry)));
        addDevice(device.get());
    }
}

void LinuxHIDSystem::handleChange()
{
    const Owned<udev_device> device(udev_monitor_receive_device(monitor_.get()));
    if (!device || !udev_device_get_devnode(device.get()))
        return;
    if (qstrcmp(udev_device_get_subsystem(device.get()), "misc") == 0) {
        const QByteArray name = udev_device_get_sysname(device.get());
        if (name == "uinput" || name == "uhid")
            post(DriverChangedNotification);
    } else if (qstrcmp(udev_device_get_action(device.get()), "remove") == 0) {
        if (const auto present = deviceWithNode(udev_device_get_devnode(device.get())))
            remove(present);
    } else {
        addDevice(device.get());
    }
}

void LinuxHIDSystem::addDevice(udev_device *device)
{
    if (!device || !udev_device_get_devnode(device))
        return;
    if (const auto present = deviceWithNode(udev_device_get_devnode(device)))
        replaceIfAllowed(present);
    else
        add(std::make_shared<LinuxHIDDevice>(describe(device)));
}

std::shared_ptr<HIDInterface> LinuxHIDSystem::deviceWithNode(const char *node) const
{
    const auto found = std::ranges::find_if(devices(), [&](const auto &device) {
        return static_cast<const LinuxHIDDevice &>(*device).description().node == node;
    });
    return found == devices().end() ? nullptr : *found;
}

/// To those who failed to open a device it is a new one when the user may use it. One that stays closed
/// stays.
void LinuxHIDSystem::replaceIfAllowed(const std::shared_ptr<HIDInterface> &device)
{
    const auto refused = std::static_pointer_cast<LinuxHIDDevice>(device);
    refused->callIfAllowed([this, refused] {
        if (!std::ranges::count(devices(), refused))
            return; // it has gone, or was replaced already
        remove(refused);
        add(std::make_shared<LinuxHIDDevice>(refused->description()));
    });
}

QStringList LinuxHIDSystem::refusedPads() const
{
    QStringList names;
    for (const auto &device : devices())
        if (static_cast<const LinuxHIDDevice &>(*device).isRefusedPad())
            names << device->property("Product").toString();
    names.removeDuplicates(); // a pad has several interfaces
    return names;
}

QString adviceForDeviceNode(const QString &product, const QString &node, int error, bool isKeyboard)
{
    const QString remedy =
        isKeyboard
            ? Bundle::localized("To allow it, copy %1 to /etc/udev/rules.d and then run \"udevadm control "
                                "--reload\" and \"udevadm trigger\", all as the administrator. Any program "
                                "that you run can then read all that is typed, passwords too.")
                  .arg(Bundle::resource("70-gantrix-keyboards.rules"))
            : adviceOnDriver();
    if (error == EACCES || error == EPERM)
        return Bundle::localized("You may not use %1 (%2). %3").arg(product, node, remedy);
    if (error == ENOENT)
        return Bundle::localized(
                   "%1 is plugged in, but its node %2 is missing. Plug it in again; a container "
                   "or sandbox must be given the node.")
            .arg(product, node);
    return Bundle::localized("%1 (%2) can't be opened: %3").arg(product, node, qt_error_string(error));
}

static QString adviceOnUhid()
{
    if (::access(UhidDevice::node, F_OK) != 0)
        return Bundle::localized("Virtual devices need %1, which is missing. %2")
            .arg(UhidDevice::node, adviceOnDriver());
    return adviceForDeviceNode(Bundle::localized("virtual devices"), UhidDevice::node, EACCES);
}

std::unique_ptr<PublishedHID> LinuxHIDSystem::publish(const HIDModel &model)
{
    auto device = UhidDevice::create(model);
    const int error = errno;
    uhidWasRefused_ = !device && ::access(UhidDevice::node, R_OK | W_OK) != 0;
    if (!device)
        logLine(uhidWasRefused_ ? adviceOnUhid()
                                : QString("%1: %2").arg(UhidDevice::node, qt_error_string(error)));
    return device;
}

/// Only those who have virtual devices need to know. What keeps an attached device from being opened is that
/// device's "Problem", since only the program can say whether it would use it.
QStringList LinuxHIDSystem::problems() const
{
    return uhidWasRefused_ ? QStringList{adviceOnUhid()} : QStringList();
}

} // namespace Platform
