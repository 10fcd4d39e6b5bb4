#pragma once

#include "Platform/HID/HID.h"

namespace Platform
{

/// Where the value of one element stands in its report, or the slots of a key array, each of which names a
/// pressed key.
struct HIDField {
    quint32 offset = 0; ///< bits from the start of the report as it is on the wire
    quint32 size = 0;   ///< bits of the value, or of one slot
    quint32 cookie = 0; ///< of the element; 0 for a key array
    bool relative = false;
    bool isSilentAtRest = false; ///< relative, but its 0 is told only after a step
    bool countsSteps = false;    ///< each of which ends before the next, even if the device doesn't say so
    bool hasSign = false;

    quint32 slotCount = 0;     ///< 0 when this is no key array
    qint32 firstKey = 0;       ///< the slot value that names `keys[0]`
    std::vector<quint32> keys; ///< the keys' cookies, 0 where a slot value means no key
    quint32 rollOver = 0;      ///< the cookie of the "key" that says that too many are pressed

    quint32 end() const { return offset + size * (slotCount ? slotCount : 1); }
};

struct HIDReport {
    HIDReportType type = HIDReportType::Input;
    quint32 id = 0;
    quint32 bits = 0;             ///< with the ID byte
    std::vector<HIDField> fields; ///< in the order of their offsets

    quint32 size() const { return (bits + 7) / 8; }
};

struct HIDUsage {
    quint32 page = 0;
    quint32 usage = 0;
};

/// What a report descriptor declares.
///
/// Documents store cookies, so the order in which elements are numbered must never change. From 1 on come all
/// collections, then all inputs, all outputs and all features, each in the descriptor's order. In an input
/// that is a key array each key is an element, except usage 0, which means that no key is pressed. Padding
/// (constants, and what has no usage) has no element. Where one usage stands for several values, these are
/// one long element.
struct HIDDescriptor {
    std::vector<HIDElementInfo> elements; ///< the one with cookie n is at n - 1
    std::vector<HIDReport> reports;
    std::vector<HIDUsage> topLevelCollections;
    bool hasReportIDs = false;

    const HIDReport *report(HIDReportType type, quint32 id) const;
};

/// Takes any bytes: what can't be understood is left out, and so is all that follows a report that grew too
/// long.
HIDDescriptor parseHIDDescriptor(std::span<const quint8> bytes);

} // namespace Platform
