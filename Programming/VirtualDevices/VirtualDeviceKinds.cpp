#include "Programming/VirtualDevices/VirtualDeviceKinds.h"

#include "Output/Driver/VirtualDeviceRecords.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"

#include <QtEndian>

#include <algorithm>

using namespace Platform;
using Policy = VirtualDeviceReport::Policy;

const NotificationName VirtualMouseChanged{"VirtualMouseChanged"};
const NotificationName VirtualJoystickChanged{"VirtualJoystickChanged"};
const NotificationName VirtualPointerChanged{"VirtualPointerChanged"};

namespace
{

enum : quint32 { DesktopPage = 0x01, ButtonPage = 0x09, ConsumerPage = 0x0C, DigitizerPage = 0x0D };
enum : quint32 { Mouse = 0x02, Joystick = 0x04 };
enum : quint32 { X = 0x30, Y, Z, Rx, Ry, Rz, Slider, Wheel = 0x38, Hatswitch };
enum : quint32 {
    Digitizer = 0x01,
    Pen,
    InRange = 0x32,
    TipSwitch = 0x42,
    BarrelSwitch = 0x44,
    Eraser = 0x45
};

/// Writes a report descriptor, item by item.
class Descriptor
{
public:
    /// The first byte of an item. Its two lowest bits say how many follow; those named "Wide" have two.
    enum Item : quint8 {
        Page = 0x05,
        Usage = 0x09,
        WideUsage = 0x0A,
        Minimum = 0x15,
        WideMinimum = 0x16,
        FirstUsage = 0x19,
        Maximum = 0x25,
        WideMaximum = 0x26,
        LastUsage = 0x29,
        PhysicalMinimum = 0x35,
        WidePhysicalMinimum = 0x36,
        PhysicalMaximum = 0x45,
        WidePhysicalMaximum = 0x46,
        UnitExponent = 0x55,
        Unit = 0x65,
        WideUnit = 0x66,
        Size = 0x75,
        Input = 0x81,
        Count = 0x95,
        Collection = 0xA1
    };
    enum InputKind { Padding = 0x01, Absolute = 0x02, Relative = 0x06 };

    /// Opens the device's collection and one within it.
    Descriptor(quint32 page, quint32 usage, quint32 innerUsage = 1)
    {
        add({{Page, page}, {Usage, usage}, {Collection, 1}, {Usage, innerUsage}, {Collection, 0}});
    }

    void add(std::initializer_list<std::pair<Item, qint64>> items)
    {
        for (const auto &[item, value] : items) {
            bytes_ += char(item);
            for (int i = 0; i < (item & 3); ++i)
                bytes_ += char(value >> 8 * i);
        }
    }
    void addButtons(qint64 count)
    {
        add({{Page, ButtonPage}, {FirstUsage, 1}, {LastUsage, count}, {Minimum, 0}, {Maximum, 1}});
    }
    /// Adds those that are present, and answers how many these are.
    qint64 addUsages(std::span<const quint32> usages, std::span<const bool> present)
    {
        for (size_t i = 0; i < usages.size(); ++i)
            if (present[i])
                add({{Usage, usages[i]}});
        return std::ranges::count(present, true);
    }
    QByteArray closed() const { return bytes_ + "\xC0\xC0"; }

private:
    QByteArray bytes_;
};
using enum Descriptor::Item;
using enum Descriptor::InputKind;

/// Where a control stands among those of its group that are present.
qsizetype placeOf(size_t index, std::span<const bool> present)
{
    return std::ranges::count(present.first(index), true);
}

std::optional<size_t> indexOf(quint32 usage, std::span<const quint32> usages)
{
    const auto found = std::ranges::find(usages, usage);
    return found == usages.end() ? std::nullopt : std::optional(size_t(found - usages.begin()));
}

} // namespace

// The mouse: four bytes of buttons, X, Y, then the wheel and Z.

const Setting VirtualMouse::settings[] = {
    {.key = "ButtonCount", .field = &VirtualMouse::buttonCount_, .maximum = Limit{32}},
    {.key = "ScrollWheel", .field = &VirtualMouse::hasScrollWheel_},
    {.key = "ZAxis", .field = &VirtualMouse::hasZAxis_},
};

const ElementClass VirtualMouse::classObject{"VirtualMouse",
                                             VirtualDevice::classObject,
                                             makeElement<VirtualMouse>,
                                             {.name = "Virtual Mouse",
                                              .icon = "GroupPage/VirtualMouse",
                                              .settings = settings,
                                              .changed = &VirtualMouseChanged}};

VirtualMouse::VirtualMouse() : VirtualDevice(localized("New Virtual Mouse"), DesktopPage, Mouse) {}

QByteArray VirtualMouse::reportingPolicy() const
{
    return QByteArray(4, Policy::State)
        .append(2, Policy::Motion)
        .append(hasScrollWheel_ + hasZAxis_, Policy::Step);
}

QByteArray VirtualMouse::reportDescriptor() const
{
    const auto buttons = qint64(buttonCount_);
    Descriptor items(DesktopPage, Mouse);
    items.addButtons(buttons);
    items.add({{Count, buttons}, {Size, 1}, {Input, Absolute}});
    if (buttons < 32)
        items.add({{Count, 32 - buttons}, {Size, 1}, {Input, Padding}});
    items.add({{Page, DesktopPage}, {Minimum, -127}, {Maximum, 127}});
    items.add({{WidePhysicalMinimum, -1895}, {WidePhysicalMaximum, 1895}, {UnitExponent, 0x0D}});
    items.add({{Usage, X}, {Usage, Y}, {Size, 8}, {Count, 2}, {Input, Relative}});
    if (hasScrollWheel_ || hasZAxis_) {
        items.add({{WidePhysicalMinimum, -127}, {WidePhysicalMaximum, 127}, {UnitExponent, 0}});
        const qint64 count = items.addUsages({{Wheel, Z}}, {{hasScrollWheel_, hasZAxis_}});
        items.add({{Count, count}, {Input, Relative}});
    }
    return items.closed();
}

bool VirtualMouse::isRefusedInEditor(quint32 page, quint32 usage) const
{
    return page == ButtonPage && usage >= 1 && usage <= 3;
}

bool VirtualMouse::takeValue(qint64 value, quint32 page, quint32 usage)
{
    // X and Y stay in the report, and to the driver one that is as the last means both again. So what is not
    // meant goes before such a report.
    constexpr qsizetype motion = 4;
    if (page == ButtonPage) {
        if (usage >= 1 && usage <= buttonCount_ && value != !(byteAt((usage - 1) / 8) >> (usage - 1) % 8 & 1))
            storeWord(motion, 0);
        return takeButton(value, usage, buttonCount_);
    }
    if (page != DesktopPage)
        return true;
    const qint64 distance = std::clamp<qint64>(value, -127, 127);
    if (usage == X || usage == Y) {
        const qsizetype own = motion + (usage == Y), other = motion + (usage == X);
        if (byteAt(own) == quint8(distance) && byteAt(other)) {
            storeByte(other, 0);
            sendReport();
        }
        storeByte(own, distance);
        sendReport();
    } else if ((usage == Wheel && hasScrollWheel_) || (usage == Z && hasZAxis_)) {
        const qsizetype offset = usage == Z && hasScrollWheel_ ? 7 : 6;
        if (distance == 0)
            storeWord(motion, 0);
        storeByte(offset, distance);
        sendReport();
        storeByte(offset, 0);
    }
    return true;
}

// The joystick: eight bytes of buttons, two for each axis, one for the hat switch.

const Setting VirtualJoystick::settings[] = {
    {.key = "ButtonCount", .field = &VirtualJoystick::buttonCount_, .maximum = Limit{64}},
    {.key = "HasHatswitch", .field = &VirtualJoystick::hasHatswitch_},
    {.key = "HasSlider", .field = &VirtualJoystick::hasSlider_},
    {.key = "HasRXAxis", .field = &VirtualJoystick::hasRXAxis_},
    {.key = "HasRYAxis", .field = &VirtualJoystick::hasRYAxis_},
    {.key = "HasRZAxis", .field = &VirtualJoystick::hasRZAxis_},
    {.key = "HasZAxis", .field = &VirtualJoystick::hasZAxis_},
    {.key = "MaximumAxisValue", .field = &VirtualJoystick::maximumAxisValue_},
};

const ElementClass VirtualJoystick::classObject{"VirtualJoystick",
                                                VirtualDevice::classObject,
                                                makeElement<VirtualJoystick>,
                                                {.name = "Virtual Joystick",
                                                 .icon = "GroupPage/VirtualJoystick",
                                                 .settings = settings,
                                                 .changed = &VirtualJoystickChanged}};

VirtualJoystick::VirtualJoystick() : VirtualDevice(localized("New Virtual Joystick"), DesktopPage, Joystick)
{
}

std::array<bool, 7> VirtualJoystick::axes() const
{
    return {true, true, hasZAxis_, hasRXAxis_, hasRYAxis_, hasRZAxis_, hasSlider_};
}

qint64 VirtualJoystick::highestAxisValue() const { return std::clamp<qint64>(maximumAxisValue_, 0, 0xFFFF); }

QByteArray VirtualJoystick::reportingPolicy() const
{
    return QByteArray(8 + 2 * std::ranges::count(axes(), true) + hasHatswitch_, Policy::State);
}

QByteArray VirtualJoystick::reportDescriptor() const
{
    const auto buttons = qint64(buttonCount_);
    const auto present = axes();
    Descriptor items(DesktopPage, Joystick);
    items.addButtons(buttons);
    items.add({{Size, 1}, {Count, buttons}, {Input, Absolute}});
    if (buttons < 64)
        items.add({{Count, 64 - buttons}, {Input, Padding}});
    items.add({{Page, DesktopPage}});
    const qint64 first = items.addUsages({{X, Y, Z}}, std::span(present).first(3));
    items.add(
        {{WideMinimum, 0}, {WideMaximum, highestAxisValue()}, {Count, first}, {Size, 16}, {Input, Absolute}});
    const qint64 others = items.addUsages({{Rx, Ry, Rz, Slider}}, std::span(present).last(4));
    items.add({{Count, others}, {Input, Absolute}});
    if (hasHatswitch_) {
        items.add({{Usage, Hatswitch}, {Minimum, 1}, {Maximum, 8}});
        items.add({{PhysicalMinimum, 0}, {WidePhysicalMaximum, 270}, {WideUnit, 0x44}});
        items.add({{Size, 4}, {Count, 1}, {Input, Absolute}, {Size, 4}, {Input, Padding}});
    }
    return items.closed();
}

/// A stick that no block moves stands upright. Z and the slider are levers.
qint32 VirtualJoystick::restingValue(quint32 page, quint32 usage) const
{
    const bool isStick = page == DesktopPage && usage >= X && usage <= Rz && usage != Z;
    return isStick ? qint32(highestAxisValue() + 1) / 2 : 0;
}

QByteArray VirtualJoystick::restingReport() const
{
    QByteArray report = VirtualDevice::restingReport();
    const auto present = axes();
    for (quint32 usage = X; usage <= Slider; ++usage)
        if (present[usage - X])
            qToLittleEndian(quint16(restingValue(DesktopPage, usage)),
                            &report[8 + 2 * placeOf(usage - X, present)]);
    return report;
}

bool VirtualJoystick::takeValue(qint64 value, quint32 page, quint32 usage)
{
    if (page == ButtonPage)
        return takeButton(value, usage, buttonCount_);
    const auto present = axes();
    if (page == DesktopPage && usage >= X && usage <= Slider) {
        if (!present[usage - X])
            return false;
        storeWord(8 + 2 * placeOf(usage - X, present), std::clamp<qint64>(value, 0, highestAxisValue()));
    } else if (page == DesktopPage && usage == Hatswitch) {
        if (!hasHatswitch_)
            return false;
        storeByte(8 + 2 * placeOf(present.size(), present), std::clamp<qint64>(value, 0, 8));
    }
    return sendReport();
}

// The tablet: two bytes each for X, Y and the switches, then one for each value. Behind the switches a bit
// says that the pen is near, as it always is.

namespace
{

constexpr quint32 penSwitches[] = {TipSwitch, BarrelSwitch, Eraser};
constexpr const char *penSwitchNames[] = {"tip", "barrel", "eraser"};
/// The pressures of barrel and tip, the tilts along X and Y, the twist.
constexpr quint32 penValues[] = {0x31, 0x30, 0x3D, 0x3E, 0x41};

} // namespace

const Setting VirtualPointer::settings[] = {
    {.key = "BarrelSwitch", .field = &VirtualPointer::hasBarrelSwitch_},
    {.key = "EraserSwitch", .field = &VirtualPointer::hasEraserSwitch_},
    {.key = "BarrelPressure", .field = &VirtualPointer::hasBarrelPressure_},
    {.key = "TipPressure", .field = &VirtualPointer::hasTipPressure_},
    {.key = "XTilt", .field = &VirtualPointer::hasXTilt_},
    {.key = "YTilt", .field = &VirtualPointer::hasYTilt_, .reading = Reading::Int},
    {.key = "Twist", .field = &VirtualPointer::hasTwist_},
    {.key = "XAxisMaximum", .field = &VirtualPointer::xAxisMaximum_},
    {.key = "XAxisMinimum", .field = &VirtualPointer::xAxisMinimum_},
    {.key = "YAxisMaximum", .field = &VirtualPointer::yAxisMaximum_},
    {.key = "YAxisMinimum", .field = &VirtualPointer::yAxisMinimum_},
};

const ElementClass VirtualPointer::classObject{"VirtualPointer",
                                               VirtualDevice::classObject,
                                               makeElement<VirtualPointer>,
                                               {.name = "Virtual Tablet",
                                                .icon = "GroupPage/VirtualTablet",
                                                .settings = settings,
                                                .changed = &VirtualPointerChanged}};

VirtualPointer::VirtualPointer() : VirtualDevice(localized("New Virtual Tablet"), DigitizerPage, Digitizer)
{
    const QRectF screen = Machine::current().desktop().screens().first();
    xAxisMinimum_ = qRound(screen.left());
    xAxisMaximum_ = qRound(screen.right());
    yAxisMinimum_ = qRound(screen.top());
    yAxisMaximum_ = qRound(screen.bottom());
}

std::array<bool, 5> VirtualPointer::values() const
{
    return {hasBarrelPressure_, hasTipPressure_, hasXTilt_, hasYTilt_, hasTwist_};
}

QByteArray VirtualPointer::reportingPolicy() const
{
    return QByteArray(6, Policy::State).append(std::ranges::count(values(), true), Policy::Value);
}

QByteArray VirtualPointer::reportDescriptor() const
{
    // Linux sees only a pen, and wants to know its size: a hundredth of a centimetre for each step.
    Descriptor items(DigitizerPage, Digitizer, Pen);
    items.add({{Page, DesktopPage}, {Size, 16}, {Count, 1}, {Unit, 0x11}, {UnitExponent, -2 & 0xF}});
    const auto addAxis = [&](quint32 usage, qint32 minimum, qint32 maximum) {
        items.add({{Usage, usage}, {WideMinimum, minimum}, {WideMaximum, maximum}});
        items.add({{WidePhysicalMinimum, minimum}, {WidePhysicalMaximum, maximum}, {Input, Absolute}});
    };
    addAxis(X, xAxisMinimum_, xAxisMaximum_);
    addAxis(Y, yAxisMinimum_, yAxisMaximum_);
    items.add(
        {{Page, DigitizerPage}, {PhysicalMinimum, 0}, {PhysicalMaximum, 0}, {Unit, 0}, {UnitExponent, 0}});
    const qint64 switchCount = items.addUsages(penSwitches, switches()) + 1;
    items.add({{Usage, InRange}});
    // With the minimum of Y the kernel would refuse the switches, or read them as -1.
    if (yAxisMinimum_ != 0)
        items.add({{Minimum, 0}});
    items.add({{Maximum, 1}, {Size, 1}, {Count, switchCount}, {Input, Absolute}});
    items.add({{Count, 16 - switchCount}, {Input, Padding}});
    if (const qint64 valueCount = items.addUsages(penValues, values()))
        items.add({{WideMinimum, 0}, {WideMaximum, 255}, {Size, 8}, {Count, valueCount}, {Input, Absolute}});
    return items.closed();
}

QByteArray VirtualPointer::restingReport() const
{
    QByteArray report = VirtualDevice::restingReport();
    report[4] = char(1 << std::ranges::count(switches(), true));
    return report;
}

bool VirtualPointer::isRefusedInEditor(quint32 page, quint32 usage) const
{
    return page == DigitizerPage && (usage == TipSwitch || usage == BarrelSwitch);
}

/// Most programs see the mean of the pen's last four reports, and the kernel passes over those that change
/// nothing. So the pen goes a step to either side before it rests: sideways unless it is at the right edge.
bool VirtualPointer::sendUntilSeen()
{
    const auto placeAt = [this](qsizetype offset) {
        return qint16(byteAt(offset) | byteAt(offset + 1) << 8);
    };
    const bool isSideways = placeAt(0) < xAxisMaximum_;
    const qsizetype offset = isSideways ? 0 : 2;
    const qint32 minimum = isSideways ? xAxisMinimum_ : yAxisMinimum_;
    const qint32 maximum = isSideways ? xAxisMaximum_ : yAxisMaximum_;

    const qint32 place = placeAt(offset);
    const qint32 seen = std::max(minimum, std::min(place, maximum));
    for (const int step : {1, 0, -1}) {
        const bool isInside = seen + step >= minimum && seen + step <= maximum;
        storeWord(offset, isInside ? seen + step : seen - step);
        sendReport();
    }
    storeWord(offset, place);
    return sendReport();
}

bool VirtualPointer::takeValue(qint64 value, quint32 page, quint32 usage)
{
    if (page == DesktopPage && (usage == X || usage == Y)) {
        storeWord(2 * (usage - X), std::clamp<qint64>(value, -16384, 16384));
        return sendUntilSeen();
    }
    if (page != DigitizerPage)
        return sendReport();

    if (const auto index = indexOf(usage, penValues)) {
        if (!values()[*index])
            return false;
        storeByte(6 + placeOf(*index, values()), std::clamp<qint64>(value, 0, 255));
        return sendUntilSeen();
    }
    if (const auto index = indexOf(usage, penSwitches)) {
        if (!switches()[*index])
            return false;
        if (!storeBit(4 * 8 + placeOf(*index, switches()), value)) {
            logLine(formatted("invalid inValue value for the %s switch:%ld", penSwitchNames[*index], value));
            return false;
        }
    }
    return sendReport();
}

// The test device

const ElementClass VirtualTest::classObject{"VirtualTest",
                                            VirtualDevice::classObject,
                                            makeElement<VirtualTest>,
                                            {.name = "Virtual Device", .icon = "GroupPage/VirtualTest"}};

VirtualTest::VirtualTest() : VirtualDevice("Test Device", DesktopPage, Mouse) {}

QByteArray VirtualTest::reportDescriptor() const
{
    constexpr quint32 pan = 0x238;
    Descriptor items(DesktopPage, Mouse);
    items.addButtons(8);
    items.add({{Size, 1}, {Count, 8}, {Input, Absolute}});
    items.add({{Page, DesktopPage}, {Usage, X}, {Usage, Y}, {Usage, Wheel}});
    items.add({{Minimum, -127}, {Maximum, 127}, {Size, 8}, {Count, 3}, {Input, Relative}});
    items.add({{Page, ConsumerPage}, {WideUsage, pan}, {Count, 1}, {Input, Relative}});
    return items.closed();
}
