// Plays a pad of 24 keys for the kernel, as a real one describes itself. It tells what is written to it, and
// from then on taps key 7 twice a second.

#include <fcntl.h>
#include <linux/uhid.h>
#include <poll.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>

int main()
{
    constexpr unsigned char descriptor[] = {0x05, 0x0C, 0x09, 0x01, 0xA1, 0x01, 0x05, 0x09, 0x19, 0x01, 0x29,
                                            0x20, 0x15, 0x00, 0x26, 0xFF, 0x00, 0x75, 0x08, 0x95, 0x20, 0x81,
                                            0x02, 0x05, 0x08, 0x09, 0x4B, 0x95, 0x23, 0x91, 0x02, 0xC0};
    pollfd file{::open("/dev/uhid", O_RDWR), POLLIN, 0};
    const auto send = [&](const uhid_event &event) { return ::write(file.fd, &event, sizeof(event)) > 0; };

    uhid_event creation{};
    creation.type = UHID_CREATE2;
    creation.u.create2 = {"True Pad", "usb-1/input0", "", sizeof(descriptor), BUS_USB, 0x05F3, 1029, 0, 0,
                          {}};
    std::memcpy(creation.u.create2.rd_data, descriptor, sizeof(descriptor));
    if (!send(creation))
        return 1;

    uhid_event report{};
    report.type = UHID_INPUT2;
    report.u.input2.size = 32;
    for (int wait = -1;;) {
        uhid_event event{};
        if (::poll(&file, 1, wait) == 0) {
            report.u.input2.data[3] ^= 1;
            ++report.u.input2.data[9]; // its clock
            send(report);
        } else if (::read(file.fd, &event, sizeof(event)) > 0 && event.type == UHID_OUTPUT) {
            const unsigned char *command = event.u.output.data + 1; // behind the 0 for "no report ID"
            std::printf("The pad got %02x %02x %02x.\n", command[0], command[1], command[2]);
            std::fflush(stdout);
            wait = 250;
        }
    }
}
