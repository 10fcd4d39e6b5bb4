#include "Fuzzer.h"

#include "Platform/HID/HIDReportStates.h"
#include "Support/HIDModels.h"

using namespace Platform;

namespace
{

void require(bool condition)
{
    if (!condition)
        std::abort();
}

void checkDescriptor(const HIDDescriptor &descriptor)
{
    quint32 cookie = 0;
    for (const HIDElementInfo &element : descriptor.elements)
        require(element.cookie == ++cookie);
    for (const HIDReport &report : descriptor.reports) {
        quint32 end = 0;
        for (const HIDField &field : report.fields) {
            require(field.offset >= end && field.end() <= report.bits);
            require(field.cookie <= cookie && (field.cookie != 0) == field.keys.empty());
            end = field.end();
        }
    }
}

void receive(HIDReportStates &states, std::span<const quint8> report)
{
    for (const HIDValue &change : states.receive(report)) {
        HIDValue now{change.cookie};
        states.getValue(now);
        require(now.integer == change.integer && now.bytes == change.bytes);
    }
}

/// What was written is read again, and a report can be replaced by itself.
void write(HIDReportStates &states, const HIDElementInfo &element, qint32 integer)
{
    const HIDReport *report = states.reportOf(element.cookie);
    if (!report || report->type == HIDReportType::Input)
        return;
    const std::span<const quint8> bytes = states.setValue({element.cookie, integer});
    require(bytes.size() == report->size());
    states.replace(*report, std::vector(bytes.begin(), bytes.end()));
    HIDValue value{element.cookie};
    states.getValue(value);
    require(element.size != 32 || value.integer == integer);
}

} // namespace

/// The first byte says how many bytes of reports follow the descriptor, eight to a report.
QByteArrayList validInputs()
{
    QByteArrayList inputs;
    for (const auto &model : {HIDModels::keyboard(), HIDModels::mouse(), HIDModels::pad(),
                              HIDModels::joystick(), HIDModels::keypad()})
        inputs.append(char(24) + model.descriptor +
                      QByteArray::fromHex("0201040500000000 0201010101010101 0100000000000000"));
    return inputs;
}

void use(const QByteArray &input)
{
    std::span<const quint8> bytes(reinterpret_cast<const quint8 *>(input.data()), input.size());
    if (bytes.empty())
        return;
    const size_t reportBytes = std::min<size_t>(bytes[0], bytes.size() - 1);
    HIDReportStates states(parseHIDDescriptor(bytes.subspan(1, bytes.size() - 1 - reportBytes)));
    checkDescriptor(states.descriptor());

    for (bytes = bytes.last(reportBytes); !bytes.empty();
         bytes = bytes.subspan(std::min<size_t>(8, bytes.size())))
        receive(states, bytes.first(std::min<size_t>(8, bytes.size())));
    for (const HIDElementInfo &element : states.descriptor().elements)
        write(states, element, static_cast<qint32>(input.size()) - 60);
}
