#include "Peribus/SpecialDevices.h"

#include "Platform/HID/PadModels.h"
#include "Platform/Machine.h"
#include "Platform/TextFormat.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>

using namespace Platform;

namespace
{

class SpecialWriter;
using Bytes = std::vector<quint8>;
using enum SpecialControl::Kind;

constexpr quint32 ledPage = 0x08;
constexpr quint32 vendorPage = 0xFF00;

/// One control, or several of a kind whose cookies follow each other.
struct Controls {
    quint32 cookie;
    quint32 count = 1;
    const char *name = nullptr; ///< several are numbered; without a name users are not offered them
    SpecialControl::Kind kind = Light;
    qint32 minimum = 0;
    qint32 maximum = 1;
    quint32 size = 1;
    quint32 usage = 0; ///< when it is not the cookie
    /// The number counts these controls from 0.
    std::function<bool(SpecialWriter &, quint32 number, qint32 value)> write = {};
    std::function<qint32(SpecialWriter &)> read = {};
    bool isOfOthers = false; ///< a light that stands for several of these

    bool has(quint32 other) const { return other - cookie < count; }

    HIDElementFields fields(quint32 number) const
    {
        const QString title = count > 1 ? formatted("%s %lu", name ? name : "", number + 1) : name;
        return {{.cookie = cookie + number,
                 .type = size == 1 ? HIDElementType::Output : HIDElementType::Feature,
                 .usagePage = kind == Light ? ledPage : vendorPage,
                 .usage = usage ? usage : cookie + number,
                 .logicalMinimum = minimum,
                 .logicalMaximum = maximum,
                 .size = size},
                title};
    }
};

/// The primary usage of the one interface that has the controls; none when all have.
struct Interface {
    quint32 usagePage = 0;
    quint32 usage = 0;
};
constexpr Interface mouse{0x01, 0x02};
constexpr Interface keyboard{0x01, 0x06};
constexpr Interface consumer{0x0C, 0x01};

struct Model {
    const char *className;
    quint32 vendorID;
    std::vector<quint32> productIDs;
    Interface interface = {};
    std::vector<Controls> controls = {};
    bool writesDeclaredControls = false; ///< else its own are the only ones that can be written
    bool hasElements = false;            ///< its controls are elements of the device too
    quint32 reportedUsage = 0;           ///< in place of the primary usage that it declares
    Class classObject{className, &VXHIDDevice::classObject};

    bool serves(const HIDDeviceFields &device) const
    {
        return vendorID == device.vendorID && std::ranges::count(productIDs, device.productID) &&
               (!interface.usagePage ||
                (interface.usagePage == device.usagePage && interface.usage == device.usage));
    }
};

Clock &machineClock() { return Machine::current().clock(); }

/// Kept reports and settings are those of one device while it is attached.
class SpecialWriter : public HIDWriter
{
public:
    SpecialWriter(const std::shared_ptr<HIDInterface> &hid, const Model &model)
        : HIDWriter(hid), model_(model)
    {
    }

    bool setValueEvent(const HIDValueEvent &event) override
    {
        if (const Controls *controls = controlsWith(event.cookie))
            return controls->write && controls->write(*this, event.cookie - controls->cookie, event.integer);
        return model_.writesDeclaredControls && HIDWriter::setValueEvent(event);
    }

    bool getValueEvent(HIDValueEvent &event) override
    {
        const Controls *controls = controlsWith(event.cookie);
        if (!controls || !controls->read)
            return HIDWriter::getValueEvent(event);
        event = {{.cookie = event.cookie, .integer = controls->read(*this)}, HIDElementType::Feature};
        return true;
    }

    bool send(const Bytes &report, quint32 id = 0)
    {
        return setReport(report, HIDReportType::Output, id) == resultSuccess;
    }

    /// What was last made of a report that began so. Devices don't tell which lights are on, so all count as
    /// off when one comes.
    Bytes &kept(const Bytes &start) { return kept_.try_emplace(start, start).first->second; }

    enum Direction { Write, Read };
    /// A device that was just reset is not open for a moment.
    bool request(Direction direction, quint16 value, quint16 index, std::span<quint8> data, int attempts = 5)
    {
        USBRequest request = direction == Write ? USBRequest{0x21, 0x09, value, index, data}
                                                : USBRequest{0xA1, 0x01, value, index, data};
        ResultCode result = deviceRequest(request);
        for (; result == resultNotOpen && --attempts > 0; result = deviceRequest(request))
            machineClock().sleep(0.01);
        return result == resultSuccess;
    }

    /// Waits until so long after the last call or, the first time, after the device came.
    void leavePause(double seconds)
    {
        const double left = seconds - double(machineClock().uptime() - lastPause_) / 1e9;
        if (left > 0)
            machineClock().sleep(left);
        lastPause_ = machineClock().uptime();
    }

    std::optional<Bytes> settings; ///< of the gaming mouse, once they were read

private:
    const Controls *controlsWith(quint32 cookie) const
    {
        const auto found =
            std::ranges::find_if(model_.controls, [&](const Controls &each) { return each.has(cookie); });
        return found == model_.controls.end() ? nullptr : &*found;
    }

    const Model &model_;
    std::map<Bytes, Bytes> kept_;
    qint64 lastPause_ = machineClock().uptime();
};

class SpecialDevice : public VXHIDDevice
{
public:
    SpecialDevice(const std::shared_ptr<HIDInterface> &hid, const Model &model)
        : VXHIDDevice(hid, std::make_shared<SpecialWriter>(hid, model)), model_(model)
    {
        if (model.reportedUsage)
            fields_.usage = model.reportedUsage;
    }

    const Class &classOf() const override { return model_.classObject; }

    bool hasUsage(quint32 page, quint32 usage) const override
    {
        return model_.reportedUsage ? HIDDevice::hasUsage(page, usage) : VXHIDDevice::hasUsage(page, usage);
    }

    QString description() const override
    {
        return formatted("{%@} {%s}", VXHIDDevice::description(), model_.className);
    }

protected:
    void buildElements() override
    {
        VXHIDDevice::buildElements();
        if (!model_.hasElements)
            return;
        std::vector<HIDElementInfo> infos;
        for (const Controls &controls : model_.controls)
            for (quint32 number = 0; number < controls.count; ++number)
                infos.push_back(controls.fields(number));
        addElements(infos);
    }

private:
    const Model &model_;
};

Bytes padded(Bytes start, size_t length)
{
    start.resize(length);
    return start;
}

// Lights that are bits of a report, which is sent whole

struct Report {
    Bytes start;
    quint32 id = 0;
};

/// The bits are counted through the report: 8 × byte + bit.
Controls bits(quint32 cookie, const char *name, const Report &report, const std::vector<quint32> &places)
{
    const auto write = [=](SpecialWriter &device, quint32 number, qint32 value) {
        Bytes &bytes = device.kept(report.start);
        quint8 &byte = bytes[places[number] / 8];
        const int bit = 1 << places[number] % 8;
        byte = quint8(value ? byte | bit : byte & ~bit);
        return device.send(bytes, report.id);
    };
    return {.cookie = cookie, .count = quint32(places.size()), .name = name, .write = write};
}

std::vector<quint32> inByte(quint32 byte, std::vector<quint32> bits)
{
    for (quint32 &bit : bits)
        bit += 8 * byte;
    return bits;
}

std::vector<quint32> inARow(quint32 first, quint32 count)
{
    std::vector<quint32> numbers(count);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

// The newer pads, which take commands

constexpr size_t commandLength = 35;
enum Command : quint8 { SetLED = 0xB3, SetKey = 0xB5, SetBank = 0xB6, SetLEDBits = 0xBA, SetLevels = 0xBB };
/// Some pads are set to full brightness before each command for their backlights.
enum Levels { AsTheyAre, Full };

bool sendCommand(SpecialWriter &device, Command command, quint32 first, quint32 second)
{
    return device.send(padded({command, quint8(first), quint8(second)}, commandLength));
}

Controls commanded(quint32 cookie, const char *name, Command command, const std::vector<quint32> &indexes,
                   Levels levels = AsTheyAre)
{
    const auto write = [=](SpecialWriter &device, quint32 number, qint32 value) {
        if (levels == Full)
            sendCommand(device, SetLevels, 0xFF, 0xFF);
        return sendCommand(device, command, indexes[number], !value ? 0 : command == SetBank ? 0xFF : 1);
    };
    return {.cookie = cookie,
            .count = quint32(indexes.size()),
            .name = name,
            .write = write,
            .isOfOthers = command == SetBank};
}

/// The pad's indexes for so many keys in lines of that length, with its steps along a line and to the next.
std::vector<quint32> grid(quint32 count, quint32 lineLength, quint32 alongLine, quint32 toNextLine,
                          quint32 first = 0)
{
    std::vector<quint32> indexes;
    for (quint32 key = 0; key < count; ++key)
        indexes.push_back(first + key % lineLength * alongLine + key / lineLength * toNextLine);
    return indexes;
}

/// A pad with a blue and a red bank of backlights, whose indexes for the red ones begin at `firstRed`.
std::vector<Controls> twoBanks(std::vector<Controls> others, quint32 blueCookie, quint32 redCookie,
                               std::vector<quint32> keys, quint32 firstRed, Levels levels)
{
    others.push_back(commanded(1002, "All Blue Backlights", SetBank, {0}, levels));
    others.push_back(commanded(1003, "All Red Backlights", SetBank, {1}, levels));
    others.push_back(commanded(blueCookie, "Blue Backlight", SetKey, keys, levels));
    for (quint32 &key : keys)
        key += firstRed;
    others.push_back(commanded(redCookie, "Red Backlight", SetKey, keys, levels));
    return others;
}

/// The value has the percentage of the blue bank in its low byte and that of the red one above. Below a level
/// of its own a bank is dark.
Controls backlightIntensity(quint32 cookie)
{
    const auto write = [](SpecialWriter &device, quint32, qint32 value) {
        const auto level = [](qint32 percent, qint32 dark) {
            return quint32(dark + std::lround((255 - dark) * std::min(percent & 0xFF, 100) / 100.0));
        };
        return sendCommand(device, SetLevels, level(value, 107), level(value >> 8, 74));
    };
    return {cookie, 1, "Backlight Intensity", Choice, 0, 100 << 8 | 100, 16, 0, write};
}

// Devices that take USB requests

constexpr quint16 featureReport = 0x0300;

/// Sends a message and reads it back.
bool sendMessage(SpecialWriter &device, std::array<quint8, 3> address, quint8 value)
{
    constexpr size_t checked = 88;
    const auto checkByte = [](const Bytes &bytes) {
        return std::accumulate(bytes.begin(), bytes.begin() + checked, quint8(0), std::bit_xor<quint8>());
    };
    Bytes message = padded({0, 0, 0, 0, 0, 3, 3, address[0], address[1], address[2], value}, 90);
    message[checked] = checkByte(message);
    Bytes reply(message.size());
    return device.request(SpecialWriter::Write, featureReport, 0, message, 1) &&
           device.request(SpecialWriter::Read, featureReport, 0, reply, 1) &&
           std::equal(&message[7], &message[11], &reply[7]) && reply[checked] == checkByte(reply);
}

Controls messageLight(quint32 cookie, const char *name, std::array<quint8, 3> address, double pause = 0)
{
    const auto write = [=](SpecialWriter &device, quint32, qint32 value) {
        device.leavePause(pause);
        return sendMessage(device, address, value != 0);
    };
    return {.cookie = cookie, .name = name, .write = write};
}

Controls messageByte(quint32 cookie, const char *name, std::array<quint8, 3> address, qint32 maximum,
                     quint32 usage = 0)
{
    const auto write = [=](SpecialWriter &device, quint32, qint32 value) {
        return sendMessage(device, address, quint8(value));
    };
    return {cookie, 1, name, Choice, 0, maximum, 8, usage, write};
}

/// One of them is lit at any time: the one that was last written, whatever the value.
Controls modeLights(quint32 cookie)
{
    const auto write = [](SpecialWriter &device, quint32 number, qint32) {
        Bytes data{0, 0, 0, 0, 0, quint8((number + 1) % 3), 0, 0};
        return device.request(SpecialWriter::Write, 0x0004, 0, data);
    };
    return {cookie, 3, "LED", Light, 0, 255, 8, 0, write};
}

// The gaming mouse

/// What one request writes or reads, and where it stands among all the settings.
struct MouseSetting {
    quint16 index;
    size_t start;
    size_t length;

    std::span<quint8> in(Bytes &settings) const { return std::span(settings).subspan(start, length); }
};
constexpr MouseSetting resolution{0x0001, 0, 1}, rate{0x0002, 1, 1}, firstLED{0x0103, 2, 3},
    secondLED{0x0203, 5, 3}, thirdLED{0x0303, 8, 3}, firstFigure{0x0004, 11, 2}, pulse{0x0005, 13, 1},
    intensity{0x0006, 14, 1}, secondFigure{0x0007, 15, 2};

/// The mouse answers only a second after it came. It is asked when its settings are first needed, so that
/// as a rule nobody waits for that.
Bytes &settingsOf(SpecialWriter &device)
{
    if (device.settings)
        return *device.settings;
    device.leavePause(1);
    Bytes &settings = device.settings.emplace(secondFigure.start + secondFigure.length);
    for (const MouseSetting &setting :
         {resolution, rate, firstLED, secondLED, thirdLED, firstFigure, pulse, intensity, secondFigure})
        if (!device.request(SpecialWriter::Read, featureReport, setting.index, setting.in(settings)))
            break;
    return settings;
}

/// The control is so many bytes of the setting, the highest first.
Controls mouseControl(Controls control, MouseSetting setting, size_t first, size_t length)
{
    control.read = [=](SpecialWriter &device) {
        qint32 value = 0;
        for (const quint8 byte : setting.in(settingsOf(device)).subspan(first, length))
            value = value << 8 | byte;
        return value;
    };
    control.write = [=, lowest = control.minimum, highest = control.maximum](SpecialWriter &device, quint32,
                                                                             qint32 value) {
        if (length == 1)
            value = std::clamp(value, lowest, highest);
        Bytes changed = settingsOf(device);
        for (size_t at = first + length; at-- > first; value >>= 8)
            setting.in(changed)[at] = quint8(value);
        if (!device.request(SpecialWriter::Write, featureReport, setting.index, setting.in(changed)))
            return false;
        device.settings = changed;
        return true;
    };
    return control;
}

std::vector<Controls> mouseControls()
{
    std::vector<Controls> all;
    const auto addSteps = [&](quint32 cookie, const char *name, MouseSetting setting, qint32 steps) {
        all.push_back(mouseControl({cookie, 1, name, Choice, 1, steps, 8}, setting, 0, 1));
    };
    const auto addFigure = [&](quint32 cookie, MouseSetting setting) {
        all.push_back(mouseControl({cookie, 1, nullptr, Number, 0, 0xFFFF, 16}, setting, 0, 2));
        all.back().write = nullptr;
    };
    const auto addLED = [&](quint32 cookie, const char *name, MouseSetting setting, quint32 channelSize) {
        for (quint32 channel = 0; channel < 3; ++channel)
            all.push_back(mouseControl({cookie + channel, 1, nullptr, Number, 0, 255, channelSize}, setting,
                                       channel, 1));
        all.push_back(mouseControl({cookie + 3, 1, name, Color, 0, 0xFFFFFF, 24}, setting, 0, 3));
        all.push_back({cookie + 4, 1, nullptr, Color, 0, 0xFFFFFF, 24}); // the mouse has nothing behind it
    };
    addSteps(30, "DPI Setting", resolution, 6);
    addSteps(31, "Polling Rate", rate, 3);
    addLED(32, "LED 1", firstLED, 8);
    addLED(37, "LED 2", secondLED, 24);
    addLED(42, "LED 3", thirdLED, 24);
    addFigure(47, firstFigure);
    addSteps(48, "Pulse Effect", pulse, 4);
    addSteps(49, "LED Intensity", intensity, 4);
    addFigure(50, secondFigure);
    return all;
}

std::vector<Model> allModels()
{
    constexpr quint32 pads = vendorOfPads;
    const Bytes ledReport = padded({0x02, SetLEDBits}, 8);
    const Bytes backlightReport = padded({0x02, SetLevels}, 8);
    const Bytes report96 = padded({0x96}, 8);
    const Controls twoBits = bits(1000, "LED", {ledReport}, inByte(7, {6, 7}));
    const Controls twoBitsWithID = bits(1000, "LED", {ledReport, 2}, inByte(7, {6, 7}));
    const Controls twoLEDs = commanded(1000, "LED", SetLED, {6, 7});

    // clang-format off
    return {
        {"VXHIDDevice_XkeysJoystickPro", pads, {593}, {}, {bits(1000, "LED", {ledReport}, inByte(7, {6, 7, 5}))}},
        {"VXHIDDevice_XKeysPro", pads, {657}, {}, {}, true},
        {"VXHIDDevice_XKeysPro", pads, {679}, {}, {twoBitsWithID}},
        {"VXHIDDevice_XkeysDesktop", pads, {677}, {}, {twoBits}},
        {"VXHIDDevice_XkeysSwitchInterface", pads, {695}, {}, {twoBits}},
        {"VXHIDDevice_XkeysJogShuttle", pads, {689}, {},
         {twoBitsWithID, bits(1002, "Backlight", {backlightReport, 2}, inByte(2, {0}))}},
        {"VXHIDDevice_XkeysStick", pads, {693}, {},
         {twoBits, bits(1002, "Backlight", {backlightReport},
                        {56, 60, 48, 52, 57, 61, 49, 53, 58, 62, 50, 54, 59, 63, 51, 55})}},
        {"VXHIDDevice_XkeysLCDKeypad", pads, {770}, {}, {bits(1002, "LED", {padded({0x94}, 8)}, inARow(8, 16))}},
        {"VXHIDDevice_Xkeys128", pads, {774}, {}, {bits(1000, "LED", {report96}, inByte(1, {0, 1, 2, 3}))}},
        {"VXHIDDevice_Xkeys84", pads, {777}, {}, {bits(1000, "LED", {report96}, inByte(1, {2, 1, 0}))}},

        {"VXHIDDevice_XKeysPi3MatrixBoard", pads, {1192, 1195}, {}, {twoLEDs}},
        {"VXHIDDevice_XKeysPi3MatrixBoard", pads, {1030}, consumer, {twoLEDs}},
        {"VXHIDDevice_XkeysXK3", pads, {1221, 1222, 1223, 1224}, consumer, {twoLEDs}},
        {"VXHIDDevice_XkeysHD15", pads, {1244, 1245, 1246, 1247}, consumer,
         {commanded(1000, "LED", SetLED, {6, 7, 0, 1})}},
        {"VXHIDDevice_XkeysXK16", pads, {1049, 1127, 1130}, consumer,
         {twoLEDs, commanded(1002, "Backlight", SetKey, grid(16, 6, 1, 8)),
          commanded(1018, "All Backlights", SetBank, {0})}},
        {"VXHIDDevice_XkeysXK24", pads, {1027, 1029, 1062, 1065, 1074, 1180, 1181, 1182, 1183}, consumer,
         twoBanks({bits(1000, "LED", {padded({SetLEDBits}, commandLength)}, inByte(1, {6, 7}))},
                  1004, 1028, grid(24, 6, 1, 8), 32, Full)},
        {"VXHIDDevice_XkeysXKR32", pads, {1279, 1280, 1281, 1282}, consumer,
         twoBanks({twoLEDs}, 2001, 3001, grid(32, 16, 2, 1), 32, Full)},
        {"VXHIDDevice_XkeysXK80", pads, {1089, 1114, 1117, 1121}, consumer,
         twoBanks({twoLEDs}, 2001, 3001, grid(80, 10, 8, 1), 80, Full)},
        {"VXHIDDevice_XkeysXK128", pads, {1227, 1228, 1229, 1230, 1275, 1276, 1277, 1278}, consumer,
         twoBanks({twoLEDs, backlightIntensity(1004)}, 2001, 3001, grid(128, 16, 8, 1), 128, AsTheyAre)},

        {"VXHIDDevice_RazerOrbweaver", 5426, {275}, keyboard,
         {messageLight(1000, "Yellow LED", {0, 0, 0x0E}),
          messageLight(1001, "Green LED", {0, 0, 0x0C}),
          messageLight(1002, "Blue LED", {0, 0, 0x0D}),
          messageByte(1003, nullptr, {3, 1, 5}, 255),                 // brightness
          messageByte(1004, "Key Backlight", {2, 1, 5}, 3, 0x30)},    // mode
         true},
        {"VXHIDDevice_RazerNaga2014", 5426, {64}, keyboard,
         {messageLight(1000, "Scroll Wheel LED", {0, 1, 1}, 0.05),
          messageLight(1001, "Thumb Grid LED", {0, 1, 5}, 0.05),
          messageLight(1002, "Logo LED", {0, 1, 4}, 0.05)},
         true},

        {"VXHIDDevice_LogitechDiNovoKeyboard", 1133, {50955}, keyboard,
         {bits(241, nullptr, {Bytes{0}}, inARow(0, 5))}},
        {"VXHIDDevice_n52te", 1293, {512}, keyboard, {modeLights(1000)}, true, true},
        {"VXHIDDevice_WoWGamingMouse", 4152, {1911}, mouse, mouseControls(), true, true},
        {"VXHIDDevice_SWStrategicCommander", 1118, {51}, {}, {}, true, false, 8},
    };
    // clang-format on
}

const Model *modelOf(const HIDDeviceFields &device)
{
    static const auto &models = *new std::vector(allModels()); // devices live until the very end
    const auto found = std::ranges::find_if(models, [&](const Model &model) { return model.serves(device); });
    return found == models.end() ? nullptr : &*found;
}

} // namespace

std::vector<SpecialControl> specialControlsOf(const HIDDeviceFields &device)
{
    std::vector<SpecialControl> offered;
    if (const Model *model = modelOf(device))
        for (const Controls &controls : model->controls)
            for (quint32 number = 0; controls.name && number < controls.count; ++number)
                offered.push_back({controls.kind, controls.fields(number)});
    return offered;
}

bool hasSpecialControl(const HIDDeviceFields &device, quint32 cookie)
{
    const Model *model = modelOf(device);
    return model && std::ranges::any_of(model->controls,
                                        [&](const Controls &each) { return each.name && each.has(cookie); });
}

bool isLightOfOthers(const HIDDeviceFields &device, quint32 cookie)
{
    const Model *model = modelOf(device);
    return model && std::ranges::any_of(model->controls, [&](const Controls &each) {
               return each.isOfOthers && each.has(cookie);
           });
}

std::shared_ptr<VXHIDDevice> makeSpecialDevice(const std::shared_ptr<HIDInterface> &hid)
{
    const Model *model = modelOf(VXHIDDevice::fieldsOf(*hid));
    return model ? std::make_shared<SpecialDevice>(hid, *model) : nullptr;
}
