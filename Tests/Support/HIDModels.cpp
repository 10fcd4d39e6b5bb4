#include "Support/HIDModels.h"

namespace
{

QByteArray hex(const QByteArray &text) { return QByteArray::fromHex(text); }

} // namespace

namespace HIDModels
{

// clang-format off

Platform::HIDModel keyboard()
{
    return {0x04D9, 0x0169, "Testwerk", "Keyboard", hex(
        "05 01  09 06  A1 01"                                      // generic desktop, keyboard
        "  05 07  19 E0  29 E7  15 00  25 01  75 01  95 08  81 02" // modifiers
        "  75 08  95 01  81 01"                                    // unused
        "  05 08  19 01  29 05  75 01  95 05  91 02"               // LEDs
        "  75 03  95 01  91 01"
        "  05 07  19 00  29 E7  15 00  26 E7 00  75 08  95 06  81 00"
        "C0")};
}

Platform::HIDModel mouse()
{
    return {0x046D, 0xC077, "Testwerk", "Mouse", hex(
        "05 01  09 02  A1 01  09 01  A1 00"                        // mouse, pointer
        "  05 09  19 01  29 05  15 00  25 01  75 01  95 05  81 02"
        "  75 03  95 01  81 01"
        "  05 01  09 30  09 31  09 38  15 81  25 7F  75 08  95 03  81 06"
        "C0 C0")};
}

Platform::HIDModel pad()
{
    return {0x0079, 0x0006, "Testwerk", "Pad", hex(
        "05 01  09 05  A1 01  A1 02"
        "  09 30  09 31  09 32  09 35  15 00  26 FF 00  75 08  95 04  81 02"
        "  09 39  25 07  35 00  46 3B 01  65 14  75 04  95 01  81 42"
        "  65 00  05 09  19 01  29 0C  25 01  75 01  95 0C  81 02"
        "C0 A1 02"
        "  06 00 FF  09 01  09 02  26 FF 00  75 08  95 02  91 02"
        "C0 C0")};
}

Platform::HIDModel joystick()
{
    return {0x06A3, 0x0422, "Testwerk", "Joystick", hex(
        "05 01  09 04  A1 01"
        "  09 30  09 31  16 00 FE  26 FF 01  75 0A  95 02  81 02"
        "  09 39  15 01  25 08  75 04  95 01  81 42"
        "  05 09  19 01  29 04  15 00  25 01  75 01  95 04  81 02"
        "  75 04  95 01  81 01"
        "  05 02  09 BB  26 FF 00  75 08  95 01  81 02"             // throttle
        "C0")};
}

Platform::HIDModel keypad()
{
    return {0x05F3, 0x0405, "Testwerk", "Keypad", hex(
        "05 0C  09 01  A1 01  85 01"
        "  19 00  2A 3C 02  15 00  26 3C 02  75 10  95 01  81 00"
        "C0"
        "06 00 FF  09 01  A1 01  85 02"
        "  09 02  26 FF 00  75 08  95 10  81 02"
        "  85 03  09 03  09 04  95 02  B1 02"
        "  85 04  95 23  91 01"
        "C0"), "K-17"};
}

Platform::HIDModel truePad(quint16 productID, quint8 inputLength, quint8 reportID)
{
    const QByteArray bytes = QByteArray(1, char(inputLength - (reportID != 0))).toHex();
    const QByteArray id = reportID ? "85" + QByteArray(1, char(reportID)).toHex() : "";
    return {0x05F3, productID, "Testwerk", "True Pad", hex(
        "05 0C  09 01  A1 01" + id +
        "  A1 02  05 08  09 4B  75 08  95 23         91 02  C0"
        "  A1 02  05 09  09 4B  75 08  95" + bytes + "81 02  C0"
        "C0")};
}

// clang-format on

} // namespace HIDModels
