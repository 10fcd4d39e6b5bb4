#include "Simulator/Scenario.h"

#include "Basics/ElementIdentifier.h"
#include "Basics/ProductFolder.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Engine/CorvaneController.h"
#include "Engine/GantrixHelper.h"
#include "Output/Driver/VirtualDeviceRecords.h"
#include "Peribus/SpecialDevices.h"
#include "Platform/HID/HIDDescriptor.h"
#include "Platform/HID/PadModels.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Platform/TextFormat.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/ProgrammingDocument.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/VirtualDevices/VirtualDevice.h"
#include "Simulator/BlockTypes.h"
#include "Simulator/KeyNames.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

#include <algorithm>

using namespace Platform;

struct Scenario::Device {
    Device(SimulatedMachine &machine, const HIDModel &hidModel)
        : model(hidModel),
          descriptor(trueDescriptor(model.vendorID, model.productID,
                                    {reinterpret_cast<const quint8 *>(model.descriptor.constData()),
                                     size_t(model.descriptor.size())})),
          hid(machine, model)
    {
    }

    /// The input with the usage "PAGE/USAGE".
    const HIDElementInfo &control(const QString &usage) const;
    /// The same, or a light or feature that has the usage.
    HIDElementFields controlOrOutput(const QString &usage, const HIDDeviceFields &fields) const;

    HIDModel model;
    HIDDescriptor descriptor;
    SimulatedHID hid;
    size_t writtenBefore = 0; ///< reports that were put out already
};

struct Scenario::Command {
    const char *name;
    const char *arguments; ///< those in brackets may be missing; "..." stands for any number more
    const char *help;
    void (Scenario::*perform)(const Words &words);

    bool takes(qsizetype count) const
    {
        const QStringList all = QString(arguments).split(' ', Qt::SkipEmptyParts);
        const auto isNeeded = [](const QString &argument) { return !argument.startsWith('['); };
        return count >= std::ranges::count_if(all, isNeeded) &&
               (count <= all.size() || QString(arguments).contains("..."));
    }
};

const Scenario::Command Scenario::commands[] = {
    {"device", "NAME VENDOR:PRODUCT MAKER MODEL DESCRIPTOR [...]",
     "A device: its two numbers in hex, its two names, and the bytes of its report descriptor in hex.",
     &Scenario::describeDevice},

    {"programming", "FILE",
     "Takes the programming from a property list: a programming document or an exported one.",
     &Scenario::readProgramming},
    {"group", "TITLE [KEY=VALUE...]", "Begins a group; the pages and groups up to its end are in it.",
     &Scenario::beginGroup},
    {"end", "", "Ends the group.", &Scenario::endGroup},
    {"virtual", "NAME CLASS [KEY=VALUE...]",
     "A VirtualMouse, VirtualJoystick or VirtualPointer. Blocks name its controls like those of any device.",
     &Scenario::addVirtualDevice},
    {"page", "TITLE [KEY=VALUE...]", "Begins a page.", &Scenario::addPage},
    {"block", "NAME TYPE [KEY=VALUE...]",
     "Puts a block on the page. Types and keys are those of programming documents, listed below.\n"
     "    An input block gets its control with control=DEVICE:PAGE/USAGE, of the second of identical "
     "devices\n"
     "    with control=DEVICE#2:PAGE/USAGE. A block that presses a key gets it with key=USAGE.",
     &Scenario::addBlock},
    {"wire", "FROM>TO[>...]",
     "Wires blocks, from first outputs to first inputs. a.1>b:2 goes from the second output to the third "
     "input.",
     &Scenario::addWire},
    {"require", "BLOCK MODIFIER ON|OFF", "Lets the block act only while the modifier is so.",
     &Scenario::addRequirement},

    {"start", "", "Starts the program with the programming above.", &Scenario::start},
    {"stop", "", "Ends the program.", &Scenario::stop},
    {"plug", "DEVICE [PORT]", "Plugs the device in. Ports count from 1.", &Scenario::plug},
    {"unplug", "DEVICE", "", &Scenario::unplug},
    {"set", "DEVICE PAGE/USAGE VALUE",
     "Moves or presses one control: set pad 9/1 1 presses the first button.", &Scenario::set},
    {"report", "DEVICE BYTES", "Sends an input report, in hex, with its ID when it has one.",
     &Scenario::sendReport},
    {"wait", "SECONDS", "Lets time pass.", &Scenario::wait},
    {"launch", "PATH [IDENTIFIER]", "Starts an application.", &Scenario::launch},
    {"window", "PATH DESKTOP-FILE",
     "A running application shows its first window as the application of that desktop file, as each part of "
     "an "
     "office program does. \"front\" then takes that file.",
     &Scenario::showWindow},
    {"quit", "PATH", "", &Scenario::quit},
    {"front", "PATH", "Brings a running application to the front.", &Scenario::bringToFront},
    {"show", "TITLE",
     "The page comes to the front, as in the editor. There it hears presses also while it rests.",
     &Scenario::showPage},
    {"scripts", "RESULT [SECONDS] [EXIT-CODE]",
     "What the scripts answer that start from now on, and after how long.", &Scenario::answerScripts},
    {"sleep", "", "The machine is about to sleep.", &Scenario::sleep},
    {"wake", "", "", &Scenario::wake},
    {"others", "", "Other users are logged in, too.", &Scenario::addUsers},
    {"leave", "", "Another user comes to the front, or nobody.", &Scenario::leave},
    {"return", "", "The user comes back.", &Scenario::comeBack},
    {"layout", "us|accents", "The keyboard layout. With accents, option and ` e i n u are dead keys.",
     &Scenario::chooseLayout},
    {"capslock", "on|off", "The user turns Caps Lock on or off.", &Scenario::setCapsLock},
    {"monitors", "WIDTHxHEIGHT+X+Y [...]", "The places of all monitors, the main one first.",
     &Scenario::setMonitors},
};

QString Scenario::help()
{
    QString text =
        R"(Each line of a scenario begins with one of the words below. Words that hold blanks stand in
"quotes". Lines that begin with # are comments; a line that begins with a blank belongs
to the line above it. Numbers may be hexadecimal: 0x1F.

A VALUE is a number, true, false, a "text", a list [1, 2] or a dictionary {"key": 1}.

)";
    for (const Command &command : commands) {
        text += QString("%1 %2\n").arg(command.name, command.arguments);
        if (*command.help)
            text += QString("    %1\n").arg(command.help);
    }
    return text +
           "\nThe types of blocks, with their points, their keys and the values that those have unless "
           "told:\n\n" +
           blockTypesText();
}

// Reading a line

namespace
{

/// Parts the line at blanks outside of quotes and brackets.
QStringList wordsOf(const QString &line)
{
    QStringList words{QString()};
    int depth = 0;
    bool isQuoted = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        const QChar character = line[i];
        if (character == '"' && (i == 0 || line[i - 1] != '\\'))
            isQuoted = !isQuoted;
        else if (!isQuoted)
            depth += QString("[{").contains(character) - QString("]}").contains(character);
        if (!character.isSpace() || isQuoted || depth > 0)
            words.last() += character;
        else if (!words.last().isEmpty())
            words << QString();
    }
    if (isQuoted || depth != 0)
        throw ScenarioError{"a quote or bracket is missing"};
    words.removeAll(QString());
    return words;
}

/// What has no other meaning is a text.
QVariant valueOf(const QString &word)
{
    bool isNumber = false;
    if (const qlonglong number = word.toLongLong(&isNumber, 0); isNumber)
        return number;
    const QJsonArray array = QJsonDocument::fromJson('[' + word.toUtf8() + ']').array();
    if (array.isEmpty() && !word.isEmpty() && QString("\"[{").contains(word.front()))
        throw ScenarioError{word + " is no text, list or dictionary"};
    return array.size() == 1 ? array[0].toVariant() : QVariant(word);
}

QString textOf(const QString &word) { return word.startsWith('"') ? valueOf(word).toString() : word; }

template <class Number>
Number numberOf(const QString &word, Number least, Number greatest)
{
    const QVariant value = valueOf(word);
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    if (!isNumber || !(number >= double(least) && number <= double(greatest)))
        throw ScenarioError{word + " is not a number, or out of range"};
    if (double(Number(number)) != number)
        throw ScenarioError{word + " is no whole number"};
    return Number(number);
}

bool isFirstOf(const QString &word, const QString &first, const QString &second)
{
    if (word != first && word != second)
        throw ScenarioError{word + " is neither " + first + " nor " + second};
    return word == first;
}

QByteArray bytesOf(const QStringList &words)
{
    const QByteArray digits = words.join("").toLatin1();
    const QByteArray bytes = QByteArray::fromHex(digits);
    if (bytes.isEmpty() || bytes.size() * 2 != digits.size())
        throw ScenarioError{"these are no bytes in hex"};
    return bytes;
}

} // namespace

void Scenario::perform(const QString &line)
{
    if (line.trimmed().isEmpty() || line.trimmed().startsWith('#'))
        return;
    Words words = wordsOf(line);
    const QString name = words.takeFirst();
    const auto command = std::ranges::find(commands, name, &Command::name);
    if (command == std::end(commands))
        throw ScenarioError{"there is no command " + name};
    if (!command->takes(words.size()))
        throw ScenarioError{QString("it must be: %1 %2").arg(command->name, command->arguments)};
    (this->*command->perform)(words);
    if (isRunning())
        machine_.settle();
}

void Scenario::performAll(const QString &lines)
{
    for (const QString &line : QString(lines).replace("\n ", " ").split('\n'))
        perform(line);
}

// Devices and programming

Scenario::Scenario(SimulatedMachine &machine) : machine_(machine) {}

Scenario::~Scenario() = default;

void Scenario::describeDevice(const Words &words)
{
    const QRegularExpressionMatch numbers =
        QRegularExpression("^([0-9A-Fa-f]{1,4}):([0-9A-Fa-f]{1,4})$").match(words[1]);
    if (!numbers.hasMatch())
        throw ScenarioError{words[1] + " is not VENDOR:PRODUCT"};
    const HIDModel model{quint16(numbers.captured(1).toUInt(nullptr, 16)),
                         quint16(numbers.captured(2).toUInt(nullptr, 16)), textOf(words[2]), textOf(words[3]),
                         bytesOf(words.sliced(4))};
    const auto [device, isNew] = devices_.try_emplace(words[0], machine_, model);
    if (!isNew)
        throw ScenarioError{"there is a device " + words[0] + " already"};
    if (device->second.descriptor.topLevelCollections.empty()) {
        devices_.erase(device);
        throw ScenarioError{"the descriptor has no collection"};
    }
}

Scenario::Device &Scenario::deviceNamed(const QString &name)
{
    const auto found = devices_.find(name);
    if (found == devices_.end())
        throw ScenarioError{"there is no device " + name};
    return found->second;
}

SimulatedHID &Scenario::device(const QString &name) { return deviceNamed(name).hid; }

const HIDElementInfo &Scenario::Device::control(const QString &usage) const
{
    if (usage.split('/', Qt::SkipEmptyParts).size() != 2)
        throw ScenarioError{'"' + usage + "\" is not PAGE/USAGE"};
    const quint32 page = numberOf(usage.section('/', 0, 0), 0u, 0xFFFFu);
    const quint32 number = numberOf(usage.section('/', 1), 0u, 0xFFFFu);
    for (const HIDElementInfo &element : descriptor.elements)
        if (element.usagePage == page && element.usage == number && element.type < HIDElementType::Output)
            return element;
    throw ScenarioError{"the device has no input " + usage};
}

HIDElementFields Scenario::Device::controlOrOutput(const QString &usage, const HIDDeviceFields &fields) const
{
    const auto hasUsage = [&](const HIDElementInfo &element) {
        return valueOf(usage.section('/', 0, 0)) == element.usagePage &&
               valueOf(usage.section('/', 1)) == element.usage && element.type != HIDElementType::Collection;
    };
    if (usage.split('/', Qt::SkipEmptyParts).size() == 2) {
        // Inputs stand before the others.
        if (const auto found = std::ranges::find_if(descriptor.elements, hasUsage);
            found != descriptor.elements.end())
            return {*found};
        for (const SpecialControl &special : specialControlsOf(fields))
            if (hasUsage(special.fields))
                return special.fields;
    }
    return {control(usage)};
}

void Scenario::readProgramming(const Words &words)
{
    const QString path = textOf(words[0]);
    const PropertyListFile file = readPropertyListFile(path);
    document_ = file.value.toMap().contains("Collection") ? ProgrammingDocument::exportedItems(path)
                                                          : file.value.toList();
    if (document_.isEmpty())
        throw ScenarioError{path + " holds no programming. " + file.problem};
}

/// What an input block stores of the control "DEVICE:PAGE/USAGE" or "DEVICE#NUMBER:PAGE/USAGE".
QVariantMap Scenario::identityOfControl(const QString &control)
{
    const QString name = control.section(':', 0, 0);
    const Device &device = deviceNamed(name.section('#', 0, 0));
    const HIDUsage usage = device.descriptor.topLevelCollections.at(0);
    const auto record =
        std::make_shared<HIDDeviceAttributes>(HIDDeviceFields{.vendorID = device.model.vendorID,
                                                              .productID = device.model.productID,
                                                              .version = device.model.version,
                                                              .usagePage = usage.page,
                                                              .usage = usage.usage,
                                                              .index = name.section('#', 1).toUInt(),
                                                              .manufacturer = device.model.manufacturer,
                                                              .product = device.model.product,
                                                              .serialNumber = device.model.serialNumber,
                                                              .transport = device.model.transport,
                                                              .bundleID = {}});
    const HIDElementFields element = device.controlOrOutput(control.section(':', 1), record->fields());
    return {{HIDElementAttributesKey, HIDElementAttributes(element, record).dictRepresentation(true)},
            {"ElementTypeID", element.cookie}};
}

/// What a block stores that holds a key of the keyboard page.
static QVariantMap keysOfUsage(int usage)
{
    constexpr int pressed = 0x10000;
    return {{"True Keys", QVariantList{pressed | usage}}, {"False Keys", QVariantList{usage}}};
}

QVariantMap Scenario::settingsOf(const Words &words, qsizetype first)
{
    static const QRegularExpression setting(R"(^("[^"]*"|[^"=]+)=(.+)$)");
    QVariantMap settings;
    for (const QString &word : words.sliced(first)) {
        const QRegularExpressionMatch match = setting.match(word);
        if (!match.hasMatch())
            throw ScenarioError{word + " is not KEY=VALUE"};
        const QString key = textOf(match.captured(1));
        const QString value = match.captured(2);
        if (key == "control")
            settings.insert(identityOfControl(value));
        else if (key == "key")
            settings.insert(keysOfUsage(numberOf(value, 0, 0xFF)));
        else
            settings.insert(key, valueOf(value));
    }
    return settings;
}

void Scenario::beginGroup(const Words &words) { text_.beginGroup(textOf(words[0]), settingsOf(words, 1)); }

void Scenario::endGroup(const Words &) { text_.endGroup(); }

void Scenario::addPage(const Words &words) { text_.addPage(textOf(words[0]), settingsOf(words, 1)); }

void Scenario::addVirtualDevice(const Words &words)
{
    const QVariantMap settings = settingsOf(words, 2);
    QVariantMap dictionary{{"Class", words[1]}, {"Name", words[0]}, {"SerialNumber", generateIdentifier()}};
    dictionary.insert(settings);
    const auto made = VirtualDevice::virtualDeviceWithDictionary(dictionary);
    if (!made)
        throw ScenarioError{words[1] + " is no class of virtual devices, or refuses a setting"};
    dictionary = made->dictRepresentation();
    for (const QString &key : settings.keys())
        if (!dictionary.contains(key))
            throw ScenarioError{words[1] + " has no setting " + key};

    const HIDModel model{quint16(made->vendorID()),
                         quint16(made->productID()),
                         CorvaneManufacturer,
                         made->name(),
                         VirtualDeviceDefinition::fromRecord(made->deviceDefinition())->descriptor,
                         made->serialNumber(),
                         0,
                         {}};
    if (!devices_.try_emplace(words[0], machine_, model).second)
        throw ScenarioError{"there is a device " + words[0] + " already"};
    text_.addItem(dictionary);
}

void Scenario::addBlock(const Words &words)
{
    text_.addBlock(words[0], textOf(words[1]), settingsOf(words, 2));
}

void Scenario::addWire(const Words &words) { text_.addWire(words[0]); }

void Scenario::addRequirement(const Words &words)
{
    text_.addRequirement(words[0], words[1], isFirstOf(words[2], "ON", "OFF"));
}

QVariantList Scenario::programming()
{
    document_ += text_.takePages();
    return document_;
}

// What happens

void Scenario::start(const Words &)
{
    if (isRunning())
        throw ScenarioError{"the program runs already"};
    CorvaneController::sharedInstance(); // makes the folder
    const QString path = applicationSupportFolder() + "/Programming.plist";
    QString problem;
    if (!writePropertyListFile(path, programming(), &problem))
        throw ScenarioError{problem};
    program_ = std::make_unique<GantrixHelper>();
}

void Scenario::stop(const Words &)
{
    program_.reset();
    machine_.settle();
}

void Scenario::plug(const Words &words)
{
    constexpr quint32 nextPort = 0x0010'0000;
    const quint32 port = words.size() > 1 ? numberOf(words[1], 1u, 15u) : 1;
    device(words[0]).attach(SimulatedHID::firstPort + (port - 1) * nextPort);
}

void Scenario::unplug(const Words &words) { device(words[0]).detach(); }

void Scenario::set(const Words &words)
{
    Device &device = deviceNamed(words[0]);
    const HIDElementInfo &control = device.control(words[1]);
    device.hid.set(control.usagePage, control.usage,
                   numberOf(words[2], control.logicalMinimum, control.logicalMaximum));
}

void Scenario::sendReport(const Words &words) { device(words[0]).sendReport(bytesOf(words.sliced(1))); }

void Scenario::wait(const Words &words) { machine_.advance(numberOf(words[0], 0.0, 1e9)); }

Application Scenario::application(const QString &path) const
{
    for (const Application &running : machine_.applications().all())
        if (running->executable == path || running->bundle == path)
            return running;
    throw ScenarioError{path + " does not run"};
}

void Scenario::launch(const Words &words)
{
    machine_.applications().launch(textOf(words[0]), {.bundleIdentifier = words.value(1)});
}

void Scenario::showWindow(const Words &words)
{
    machine_.applications().show(application(textOf(words[0])), textOf(words[1]));
}

void Scenario::quit(const Words &words) { machine_.applications().quit(application(textOf(words[0]))); }

void Scenario::bringToFront(const Words &words)
{
    machine_.applications().bringToFront(application(textOf(words[0])));
}

void Scenario::showPage(const Words &words)
{
    for (const auto &page : RootGroup::defaultRootGroup()->allDescendantsOfKind<ElementPage>()) {
        if (page->title() == textOf(words[0]))
            page->becomeFrontPage();
        else if (page->isFrontPage())
            page->resignFrontPage();
    }
}

void Scenario::answerScripts(const Words &words)
{
    machine_.otherPrograms().outcome = {numberOf(words.value(2, "0"), 0, 255), textOf(words[0])};
    machine_.otherPrograms().scriptSeconds = numberOf(words.value(1, "0"), 0.0, 1e9);
}

void Scenario::sleep(const Words &) { machine_.session().setAsleep(true); }
void Scenario::wake(const Words &) { machine_.session().setAsleep(false); }
void Scenario::addUsers(const Words &) { machine_.session().setHasOtherUsers(true); }
void Scenario::leave(const Words &) { machine_.session().setActive(false); }
void Scenario::comeBack(const Words &) { machine_.session().setActive(true); }

void Scenario::chooseLayout(const Words &words)
{
    machine_.keyboardLayouts().choose(isFirstOf(words[0], "us", "accents")
                                          ? SimulatedKeyboardLayouts::us()
                                          : SimulatedKeyboardLayouts::usWithDeadKeys());
}

void Scenario::setCapsLock(const Words &words)
{
    machine_.desktop().capsLock = isFirstOf(words[0], "on", "off");
}

void Scenario::setMonitors(const Words &words)
{
    static const QRegularExpression frame(R"(^(\d+)x(\d+)\+(\d+)\+(\d+)$)");
    QList<QRectF> monitors;
    for (const QString &word : words) {
        const auto match = frame.match(word);
        if (!match.hasMatch())
            throw ScenarioError{word + " is not WIDTHxHEIGHT+X+Y"};
        const auto number = [&](int index) { return match.capturedView(index).toDouble(); };
        monitors << QRectF(number(3), number(4), number(1), number(2));
    }
    machine_.desktop().monitors = monitors;
}

// What comes out

QStringList Scenario::takeOutput()
{
    QStringList output = machine_.desktop().takeEvents();
    for (QString &event : output)
        event = withKeyName(event);
    for (auto &[name, device] : devices_) {
        const auto &written = device.hid.written();
        for (; device.writtenBefore < written.size(); ++device.writtenBefore) {
            const SimulatedHID::Written &report = written[device.writtenBefore];
            output += formatted("%.3f %@ %s %s", report.time - SimulatedMachine::start, name,
                                report.type == HIDReportType::Feature ? "feature" : "output",
                                report.report.toHex(' ').constData());
        }
    }
    const auto time = [](const QString &line) { return line.section(' ', 0, 0).toDouble(); };
    std::ranges::stable_sort(output, {}, time);
    return output;
}
