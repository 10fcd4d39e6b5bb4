#include "Platform/Linux/LinuxMachine.h"

#include <QCoreApplication>

#include <cstdarg>
#include <cstdio>
#include <deque>
#include <map>

using namespace Platform;

/// Writes a line for every HID device that comes or goes, and for every value that one reports.
namespace
{

[[gnu::format(printf, 1, 2)]] void say(const char *format, ...)
{
    va_list values;
    va_start(values, format);
    std::vprintf(format, values);
    va_end(values);
    std::fflush(stdout);
}

class Listener
{
public:
    Listener(HIDInterface &device, ResultCode opened)
        : device_(device), name_(text("Product")), queue_(device.makeQueue(500))
    {
        say("attached: %s by %s, %04x:%04x at %08x, usage %d/%d, %zu elements, open %x\n", name_.data(),
            text("Manufacturer").data(), number("VendorID"), number("ProductID"), number("LocationID"),
            number("PrimaryUsagePage"), number("PrimaryUsage"), device.elements().size(), opened);
        if (const QVariant problem = device.property("Problem"); problem.isValid())
            say("problem: %s\n", qPrintable(problem.toString()));
        for (const HIDElementInfo &element : device.elements())
            queue_->addElement(element.cookie);
        queue_->setHandler([this] { sayValues(); });
        queue_->start();
        sayAnswers();
    }

    const QByteArray &name() const { return name_; }

private:
    QByteArray text(const char *key) const { return device_.property(key).toString().toUtf8(); }
    int number(const char *key) const { return device_.property(key).toInt(); }

    void sayValues()
    {
        for (HIDValue value; queue_->takeNext(value);) {
            const HIDElementInfo &element = device_.elements()[value.cookie - 1];
            say("%s: cookie %u, usage %u/%u is %d\n", name_.data(), value.cookie, element.usagePage,
                element.usage, value.integer);
        }
    }

    /// What the device answers when it is asked for its USB descriptor and a report, and told to light a
    /// lamp.
    void sayAnswers()
    {
        quint8 descriptor[18] = {};
        USBRequest request{0x80, 6, 0x0100, 0, descriptor};
        const ResultCode result = device_.sendUSBRequest(request);
        say("%s: request %x, %u bytes of type %u\n", name_.data(), result, request.lengthDone, descriptor[1]);
        quint8 report[64];
        size_t length = sizeof report;
        const ResultCode asked = device_.getReport(HIDReportType::Input, 0, report, length);
        say("%s: asked for a report %x, %zu bytes\n", name_.data(), asked, length);
        quint8 start[] = {0, 0, 0xEE};
        device_.getReport(HIDReportType::Input, 0, std::span(start).first(2), length);
        say("%s: %zu bytes of it, and behind them %x\n", name_.data(), length, start[2]);
        for (const HIDElementInfo &element : device_.elements())
            if (element.type == HIDElementType::Output)
                return say("%s: lamp %x\n", name_.data(), device_.setValue({element.cookie, 1}));
    }

    HIDInterface &device_;
    const QByteArray name_;
    std::unique_ptr<HIDQueue> queue_;
};

} // namespace

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    LinuxMachine machine;
    machine.session(); // or nobody would tell that the user is back
    std::map<std::shared_ptr<HIDInterface>, std::unique_ptr<Listener>> listeners;
    std::deque<std::shared_ptr<HIDInterface>> waiting; // one is opened after the other
    const std::function<void()> openFirst = [&] {
        waiting.front()->open([&](ResultCode result) {
            const auto device = waiting.front();
            listeners[device] = std::make_unique<Listener>(*device, result);
            waiting.pop_front();
            waiting.empty() ? say("All devices are listed.\n") : openFirst();
        });
    };
    machine.hid().watch(
        [&](const auto &device) {
            waiting.push_back(device);
            if (waiting.size() == 1)
                openFirst();
        },
        [&](const auto &device) {
            say("removed: %s%s\n", listeners[device]->name().data(),
                device->property("Problem").isValid() ? ", still with a problem" : "");
            device->close();
            listeners.erase(device);
        });
    return machine.mainLoop().run();
}
