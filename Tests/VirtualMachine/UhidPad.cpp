// Plays a pad of 24 keys for the kernel, with all its interfaces and as a real one describes them. It tells
// what is written to it, and from then on taps key 7 twice a second.

#include <fcntl.h>
#include <linux/uhid.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <span>

namespace
{

using Descriptor = std::span<const unsigned char>;

constexpr unsigned char keys[] = {0x05, 0x0C, 0x09, 0x01, 0xA1, 0x01, 0xA1, 0x02, 0x05, 0x08, 0x09,
                                  0x4B, 0x75, 0x08, 0x95, 0x23, 0x91, 0x02, 0xC0, 0xA1, 0x02, 0x05,
                                  0x09, 0x09, 0x4B, 0x75, 0x08, 0x95, 0x20, 0x81, 0x02, 0xC0, 0xC0};
// For what is stored in the pad.
constexpr unsigned char keyboard[] = {0x05, 0x01, 0x09, 0x06, 0xA1, 0x01, 0x05, 0x07, 0x19, 0xE0, 0x29, 0xE7,
                                      0x15, 0x00, 0x25, 0x01, 0x75, 0x01, 0x95, 0x08, 0x81, 0x02, 0x95, 0x06,
                                      0x75, 0x08, 0x25, 0x65, 0x19, 0x00, 0x29, 0x65, 0x81, 0x00, 0xC0};
constexpr unsigned char mouse[] = {0x05, 0x01, 0x09, 0x02, 0xA1, 0x01, 0x09, 0x01, 0xA1, 0x00, 0x05,
                                   0x09, 0x19, 0x01, 0x29, 0x08, 0x15, 0x00, 0x25, 0x01, 0x75, 0x01,
                                   0x95, 0x08, 0x81, 0x02, 0x05, 0x01, 0x09, 0x30, 0x09, 0x31, 0x15,
                                   0x81, 0x25, 0x7F, 0x75, 0x08, 0x95, 0x02, 0x81, 0x06, 0xC0, 0xC0};

void send(int file, const uhid_event &event)
{
    if (::write(file, &event, sizeof(event)) < 0)
        std::exit(1);
}

int makeInterface(const char *place, Descriptor descriptor)
{
    const int file = ::open("/dev/uhid", O_RDWR);
    uhid_event creation{};
    creation.type = UHID_CREATE2;
    creation.u.create2 = {"True Pad", "", "", __u16(descriptor.size()), BUS_USB, 0x05F3, 1029, 0, 0, {}};
    std::snprintf(reinterpret_cast<char *>(creation.u.create2.phys), sizeof(creation.u.create2.phys), "%s",
                  place);
    std::ranges::copy(descriptor, creation.u.create2.rd_data);
    send(file, creation);
    return file;
}

} // namespace

int main()
{
    pollfd file{makeInterface("usb-1/input0", keys), POLLIN, 0};
    makeInterface("usb-1/input1", keyboard);
    makeInterface("usb-1/input2", mouse);

    uhid_event report{};
    report.type = UHID_INPUT2;
    report.u.input2.size = 32;
    for (int wait = -1;;) {
        uhid_event event{};
        if (::poll(&file, 1, wait) == 0) {
            report.u.input2.data[3] ^= 1;
            ++report.u.input2.data[9]; // its clock
            send(file.fd, report);
        } else if (::read(file.fd, &event, sizeof(event)) > 0 && event.type == UHID_OUTPUT) {
            const unsigned char *command = event.u.output.data + 1; // behind the 0 for "no report ID"
            std::printf("The pad got %02x %02x %02x.\n", command[0], command[1], command[2]);
            std::fflush(stdout);
            wait = 250;
        }
    }
}
