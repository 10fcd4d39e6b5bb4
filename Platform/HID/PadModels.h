#pragma once

#include "Platform/HID/HIDDescriptor.h"

#include <optional>

/// The pads and pedals of one maker send their keys as bits in a block of bytes, beside a unit number and a
/// running clock, and their descriptors tell only of the bytes. This is what the bytes mean.
namespace Platform
{

inline constexpr quint32 vendorOfPads = 0x05F3;

struct PadModel;

/// The products that have a model.
std::vector<quint32> productsOfPads();

/// What a device declares; but for the interface that has a pad's keys, the inputs that it truly has. Key n
/// is button n, and lies over backlight n.
HIDDescriptor trueDescriptor(quint32 vendorID, quint32 productID, std::span<const quint8> declared);

/// Takes the declared descriptor or the true one.
PadInterface padInterfaceOf(quint32 vendorID, quint32 productID, const HIDDescriptor &descriptor);

/// What no descriptor can say of the reports of one pad. Those of other devices pass as they are.
class PadReports
{
public:
    PadReports(quint32 vendorID, quint32 productID, const HIDDescriptor &descriptor);

    /// The output report that asks the pad how everything stands. Empty when it knows no such command.
    std::span<const quint8> question() const;
    /// Marks the input report that answers it.
    static constexpr size_t flagsByte = 1;
    static constexpr quint8 answerFlag = 0x02;
    void questionWasSent() { awaitsAnswer_ = true; }

    struct Input {
        // Both are empty when there is none, and hold until the next call.
        std::span<const quint8> report;
        bool isInitial = false;
        std::span<const quint8> reportAfterStep = {}; ///< which a wheel should send, and doesn't
    };
    Input take(std::span<const quint8> report);

private:
    const PadModel *model_;
    bool awaitsAnswer_ = false;
    std::optional<quint8> wheelPosition_;
    std::vector<quint8> changed_;
    std::vector<quint8> afterStep_;
};

} // namespace Platform
