#include "Platform/UinputDevice.h"

#include <fcntl.h>
#include <linux/uinput.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <utility>

namespace Platform
{

UinputDevice::UinputDevice(const Description &description)
    : file_(::open(node, O_WRONLY | O_NONBLOCK | O_CLOEXEC))
{
    if (file_ < 0) {
        problem_ = errno;
        return;
    }
    const auto enable = [this](unsigned long request, int type, const std::vector<quint16> &codes) {
        if (!codes.empty())
            ::ioctl(file_, UI_SET_EVBIT, type);
        for (const quint16 code : codes)
            ::ioctl(file_, request, code);
    };
    // Without EV_REP the kernel repeats nothing by itself.
    enable(UI_SET_KEYBIT, EV_KEY, description.keys);
    enable(UI_SET_RELBIT, EV_REL, description.relativeAxes);
    enable(UI_SET_ABSBIT, EV_ABS, description.absoluteAxes);
    for (const quint16 axis : description.absoluteAxes) {
        uinput_abs_setup setup{};
        setup.code = axis;
        setup.absinfo.maximum = largest;
        ::ioctl(file_, UI_ABS_SETUP, &setup);
    }

    uinput_setup setup{};
    setup.id.bustype = BUS_VIRTUAL;
    std::strncpy(setup.name, description.name, sizeof(setup.name) - 1);
    if (::ioctl(file_, UI_DEV_SETUP, &setup) < 0 || ::ioctl(file_, UI_DEV_CREATE) < 0) {
        problem_ = errno;
        ::close(std::exchange(file_, -1));
    }
}

UinputDevice::~UinputDevice()
{
    if (isOpen())
        ::close(file_);
}

void UinputDevice::send(std::initializer_list<Event> events)
{
    std::array<input_event, 4> buffer{};
    size_t count = 0;
    for (const Event &event : events) {
        buffer[count].type = event.type;
        buffer[count].code = event.code;
        buffer[count++].value = event.value;
    }
    ++count; // the report's end, which is all zero
    [[maybe_unused]] const auto written = ::write(file_, buffer.data(), count * sizeof(input_event));
}

} // namespace Platform
