#include "Peribus/VXHIDDevice.h"

#include "Peribus/Peribus.h"

#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"
#include "Platform/TextFormat.h"

#include <algorithm>

using namespace Platform;

namespace
{

constexpr int queueDepth = 500;

void discardEvents(VXHIDDevice &device)
{
    for (HIDValueEvent event; device.getEvent(event);) {
    }
}

/// Not the element that was built: a repeated key has none, and events may come before the elements are
/// built.
const HIDElementInfo *infoOf(const HIDInterface &hid, quint32 cookie)
{
    const std::vector<HIDElementInfo> &infos = hid.elements();
    return cookie > 0 && cookie <= infos.size() ? &infos[cookie - 1] : nullptr;
}

} // namespace

bool HIDWriter::getValueEvent(HIDValueEvent &event)
{
    const HIDElementInfo *info = infoOf(*hid_, event.cookie);
    if (!info || hid_->getValue(event) != resultSuccess)
        return false;
    event.type = info->type;
    return true;
}

bool HIDWriter::setValueEvent(const HIDValueEvent &event)
{
    return infoOf(*hid_, event.cookie) && hid_->setValue(event) == resultSuccess;
}

ResultCode HIDWriter::getReport(std::span<quint8> buffer, size_t &length, HIDReportType type, quint32 id)
{
    return buffer.empty() ? resultBadArgument : hid_->getReport(type, id, buffer, length);
}

ResultCode HIDWriter::setReport(std::span<const quint8> report, HIDReportType type, quint32 id)
{
    return hid_->setReport(type, id, report);
}

ResultCode HIDWriter::deviceRequest(USBRequest &request)
{
    if (hid_->sendUSBRequest(request) == resultSuccess)
        return resultSuccess;
    const ResultCode reset = hid_->resetUSBDevice();
    return reset == resultSuccess ? hid_->sendUSBRequest(request) : reset;
}

const Class VXHIDDevice::classObject{"VXHIDDevice", &Object::classObject};

HIDDeviceFields VXHIDDevice::fieldsOf(const HIDInterface &hid)
{
    const auto number = [&](const char *key) { return unsignedIntValue(hid.property(key)).value_or(0); };
    const auto text = [&](const char *key) {
        const QVariant value = hid.property(key);
        return isString(value) ? value.toString() : QString("");
    };
    return {.vendorID = number("VendorID"),
            .productID = number("ProductID"),
            .version = number("VersionNumber"),
            .usagePage = number("PrimaryUsagePage"),
            .usage = number("PrimaryUsage"),
            .locationID = number("LocationID"),
            .manufacturer = text("Manufacturer"),
            .product = text("Product"),
            .serialNumber = text("SerialNumber"),
            .transport = text("Transport"),
            .bundleID = {}};
}

VXHIDDevice::VXHIDDevice(std::shared_ptr<HIDInterface> hid, std::shared_ptr<HIDWriter> writer)
    : HIDDevice(fieldsOf(*hid)),
      hid_(std::move(hid)),
      writer_(writer ? std::move(writer) : std::make_shared<HIDWriter>(hid_)),
      queue_(hid_->makeQueue(queueDepth)),
      usbParentManufacturer_(hid_->parentProperty("USB Vendor Name").toString()),
      usbParentProduct_(hid_->parentProperty("USB Product Name").toString())
{
}

VXHIDDevice::~VXHIDDevice() { hid_->close(); }

void VXHIDDevice::open(std::function<void()> done)
{
    hid_->open([self = std::static_pointer_cast<VXHIDDevice>(shared_from_this()),
                done = std::move(done)](ResultCode result) {
        self->availability_ = result == resultSuccess           ? Open
                              : result == resultExclusiveAccess ? HeldByAnother
                                                                : Failed;
        done();
    });
}

bool VXHIDDevice::hasUsage(quint32 page, quint32 usage) const
{
    const QVariantList pairs = hid_->property("DeviceUsagePairs").toList();
    return std::ranges::any_of(pairs, [&](const QVariant &value) {
        const QVariantMap pair = value.toMap();
        return unsignedIntValue(pair["DeviceUsagePage"]) == page &&
               unsignedIntValue(pair["DeviceUsage"]) == usage;
    });
}

void VXHIDDevice::changeIndexTo(quint32 index)
{
    fields_.index = index;
    attributes_.reset();
}

std::shared_ptr<HIDDeviceAttributes> VXHIDDevice::attributes() const
{
    if (!attributes_) {
        HIDDeviceAttributes::Elements records;
        for (const auto &element : elements_)
            records.push_back(std::make_shared<HIDElementAttributes>(element->fields()));
        attributes_ = std::make_shared<HIDDeviceAttributes>(fields_, std::move(records));
    }
    return attributes_;
}

void VXHIDDevice::buildDevice()
{
    if (Peribus::createElements)
        elements();
}

ElementOwning::Elements VXHIDDevice::elements()
{
    if (!areElementsBuilt_) {
        areElementsBuilt_ = true;
        buildElements();
    }
    return elements_;
}

VXHIDElement *VXHIDDevice::elementWithCookie(quint32 cookie)
{
    if (!areElementsBuilt_)
        elements();
    return cookie < elementsByCookie_.size() ? elementsByCookie_[cookie] : nullptr;
}

void VXHIDDevice::addElements(std::span<const HIDElementInfo> infos)
{
    const auto self = std::static_pointer_cast<VXHIDDevice>(shared_from_this());
    for (const HIDElementInfo &info : infos) {
        const auto element = std::make_shared<VXHIDElement>(info, self);
        if (!shouldAddElement(*element))
            continue;
        elements_.push_back(element);
        fields_.maxCookie = std::max(fields_.maxCookie, info.cookie);
        elementsByCookie_.resize(fields_.maxCookie + 1);
        elementsByCookie_[info.cookie] = element.get();
    }
    attributes_.reset();
}

void VXHIDDevice::setEventCallback(EventCallback callback)
{
    discardEvents(*this);
    queue_->setHandler([this, callback = std::move(callback)] {
        // The callback may let go of the device.
        const auto self = shared_from_this();
        callback(*this);
    });
}

void VXHIDDevice::cancelEventCallback() { setEventCallback(discardEvents); }

bool VXHIDDevice::getEvent(HIDValueEvent &event)
{
    if (!queue_->takeNext(event))
        return false;
    event.type = infoOf(*hid_, event.cookie)->type;
    return true;
}

bool VXHIDDevice::getInput(HIDValueEvent &event) const
{
    const HIDElementInfo *info = infoOf(*hid_, event.cookie);
    if (!info || info->type >= HIDElementType::Output || hid_->getValue(event) != resultSuccess)
        return false;
    event.type = info->type;
    return true;
}

void VXHIDDevice::write(const HIDValueEvent &event, const QString &complaint)
{
    const quint32 light = event.type == HIDElementType::Output ? event.cookie : 0;
    hid_->tasks().add(light, [writer = writer_, event, complaint] {
        if (!writer->setValueEvent(event))
            logLine(complaint);
    });
}

QString VXHIDDevice::description() const
{
    return formatted("%@ {VXHIDDevice: m=%@ p=%@ v=%lu p=%lu u=%lu/%lu hd=%p eq=%p a=%lu i=%lu mc=%lu}",
                     Object::description(), manufacturer(), product(), vendorID(), productID(), usagePage(),
                     usage(), static_cast<const void *>(hid_.get()), static_cast<const void *>(queue_.get()),
                     int(availability()), index(), maxCookie());
}

const Class VXHIDKeyboard::classObject{"VXHIDKeyboard", &VXHIDDevice::classObject};

bool VXHIDKeyboard::shouldAddElement(const HIDElement &element)
{
    if (element.usagePage() != 0x07 || element.usage() >= usedUsages_.size())
        return true;
    const bool isNew = !usedUsages_[element.usage()];
    usedUsages_.set(element.usage());
    return isNew;
}
