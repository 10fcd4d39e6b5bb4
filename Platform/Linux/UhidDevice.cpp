#include "Platform/Linux/UhidDevice.h"

#include <fcntl.h>
#include <linux/uhid.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>

namespace Platform
{
namespace
{

/// The kernel writes these texts into lines of properties, where a line break would start another.
template <size_t size>
void setText(__u8 (&field)[size], QString text)
{
    std::replace_if(
        text.begin(), text.end(), [](QChar each) { return each < u' '; }, u' ');
    const QByteArray bytes = text.toUtf8();
    size_t length = std::min<size_t>(bytes.size(), size - 1);
    while (length > 0 && (bytes.constData()[length] & 0xC0) == 0x80) // not within a character
        --length;
    std::copy_n(bytes.begin(), length, field);
}

/// Desktops scroll sideways by AC Pan, and pass over what the kernel makes of a mouse's Z. So it is told of
/// AC Pan, in a long form that is taken for Z when the descriptor is read back.
const QByteArray mouse("\x05\x01\x09\x02", 4), z("\x09\x32", 2), pan("\x0B\x38\x02\x0C\x00", 5);

QByteArray descriptorForKernel(QByteArray descriptor)
{
    return descriptor.startsWith(mouse) ? descriptor.replace(z, pan) : descriptor;
}

bool write(int file, const uhid_event &event, size_t length = sizeof(uhid_event))
{
    return ::write(file, &event, length) > 0;
}

} // namespace

QByteArray UhidDevice::originalDescriptor(QByteArray descriptor)
{
    return descriptor.startsWith(mouse) ? descriptor.replace(pan, z) : descriptor;
}

std::unique_ptr<UhidDevice> UhidDevice::create(const HIDModel &model)
{
    const QByteArray descriptor = descriptorForKernel(model.descriptor);
    if (descriptor.size() > HID_MAX_DESCRIPTOR_SIZE) {
        errno = EINVAL;
        return nullptr;
    }
    const int file = ::open(node, O_RDWR | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return nullptr;
    std::unique_ptr<UhidDevice> device(new UhidDevice(file, model.descriptor));

    uhid_event event{};
    event.type = UHID_CREATE2;
    uhid_create2_req &request = event.u.create2;
    setText(request.name, model.product);
    setText(request.phys, model.manufacturer); // there is no field for a maker
    setText(request.uniq, model.serialNumber);
    request.bus = BUS_VIRTUAL;
    request.vendor = model.vendorID;
    request.product = model.productID;
    request.version = model.version;
    request.rd_size = static_cast<__u16>(descriptor.size());
    std::ranges::copy(descriptor, request.rd_data);
    if (device->endSignal_ < 0 || !write(file, event))
        return nullptr;
    device->server_ = std::thread(&UhidDevice::serve, device.get());
    return device;
}

UhidDevice::UhidDevice(int file, const QByteArray &descriptor)
    : file_(file), endSignal_(::eventfd(0, EFD_CLOEXEC))
{
    const HIDDescriptor parsed = parseHIDDescriptor(
        {reinterpret_cast<const quint8 *>(descriptor.data()), static_cast<size_t>(descriptor.size())});
    if (const HIDReport *report = parsed.report(HIDReportType::Input, 0)) {
        state_.resize(std::min<size_t>(report->size(), UHID_DATA_MAX));
        std::ranges::copy_if(report->fields, std::back_inserter(distances_), &HIDField::relative);
    }
}

UhidDevice::~UhidDevice()
{
    if (server_.joinable()) {
        ::eventfd_write(endSignal_, 1);
        server_.join();
    }
    ::close(endSignal_);
    ::close(file_); // which removes the device
}

ResultCode UhidDevice::sendReport(std::span<const quint8> report)
{
    if (report.size() != state_.size())
        return resultBadArgument;
    const std::lock_guard lock(mutex_);
    std::ranges::copy(report, state_.begin());
    for (const HIDField &field : distances_)
        for (size_t bit = field.offset; bit < std::min<size_t>(field.end(), 8 * state_.size()); ++bit)
            state_[bit / 8] &= ~(1 << bit % 8);
    hasReported_ = true;
    return sendInput(report) ? resultSuccess : resultError;
}

bool UhidDevice::sendInput(std::span<const quint8> report) const
{
    uhid_event event;
    event.type = UHID_INPUT2;
    event.u.input2.size = static_cast<__u16>(report.size());
    std::ranges::copy(report, event.u.input2.data);
    return write(file_, event, offsetof(uhid_event, u.input2.data) + report.size());
}

void UhidDevice::serve()
{
    sigset_t all;
    ::sigfillset(&all);
    ::pthread_sigmask(SIG_BLOCK, &all, nullptr);

    for (pollfd files[] = {{file_, POLLIN, 0}, {endSignal_, POLLIN, 0}};
         ::poll(files, 2, -1) > 0 && !files[1].revents;) {
        uhid_event request{}, answer{};
        if (::read(file_, &request, sizeof(request)) <= 0) {
            if (errno == EAGAIN)
                continue;
            return;
        }
        const std::lock_guard lock(mutex_);
        switch (request.type) {
        case UHID_OPEN:
            // The kernel drops what comes while it is still setting the device up.
            if (hasReported_)
                sendInput(state_);
            break;
        case UHID_GET_REPORT:
            answer.type = UHID_GET_REPORT_REPLY;
            answer.u.get_report_reply.id = request.u.get_report.id;
            answer.u.get_report_reply.err = request.u.get_report.rtype == UHID_INPUT_REPORT ? 0 : EIO;
            answer.u.get_report_reply.size = static_cast<__u16>(state_.size());
            std::ranges::copy(state_, answer.u.get_report_reply.data);
            write(file_, answer);
            break;
        case UHID_SET_REPORT:
            answer.type = UHID_SET_REPORT_REPLY;
            answer.u.set_report_reply = {request.u.set_report.id, EIO};
            write(file_, answer);
            break;
        }
    }
}

} // namespace Platform
