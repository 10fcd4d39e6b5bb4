#include "Programming/StandInElement.h"

#include "Programming/ElementPage.h"
#include "Programming/RootGroup.h"

#include <array>

using namespace Platform;

namespace
{

constexpr const char *blockTypes[] = {"AbsoluteValue",
                                      "Accumulator",
                                      "AND",
                                      "AppleScript",
                                      "Application",
                                      "Auto-Repeater",
                                      "Axis",
                                      "Axis Limit",
                                      "Beep",
                                      "BooleanAppleScript",
                                      "BooleanFeature",
                                      "BooleanGate",
                                      "BooleanGroup",
                                      "BooleanLatch",
                                      "BooleanMux",
                                      "Button",
                                      "ButtonGroup",
                                      "Comparator",
                                      "Counter",
                                      "Cursor",
                                      "Delay",
                                      "Delta",
                                      "Device",
                                      "Dwell",
                                      "Finder",
                                      "Hatswitch",
                                      "IntegerAppleScript",
                                      "IntegerCalcDelta",
                                      "IntegerConstant",
                                      "IntegerDelta",
                                      "IntegerDifference",
                                      "IntegerGate",
                                      "IntegerMux",
                                      "IntegerProduct",
                                      "IntegerQuotient",
                                      "IntegerRemainder",
                                      "IntegerSum",
                                      "JoystickAxisCalib",
                                      "Keyboard Keys",
                                      "Keyboard String",
                                      "LightEmittingDiode",
                                      "MIDIAfterTouch",
                                      "MIDIAfterTouchOutput",
                                      "MIDIChannelPressure",
                                      "MIDIChannelPressureOutput",
                                      "MIDIControl",
                                      "MIDIControlOutput",
                                      "MIDINote",
                                      "MIDINoteGroup",
                                      "MIDINoteOutput",
                                      "MIDINoteVelocity",
                                      "MIDIPitchWheel",
                                      "MIDIPitchWheelOutput",
                                      "MIDIProgramChange",
                                      "MIDIProgramChangeOutput",
                                      "MIDIVariableAfterTouchOutput",
                                      "MIDIVariableControlOutput",
                                      "MIDIVariableNoteOutput",
                                      "MIDIVariableProgramChangeOutput",
                                      "Modifier",
                                      "Mouse Button",
                                      "MultiClick",
                                      "NOT",
                                      "NumberExchange",
                                      "NumberFeature",
                                      "OR",
                                      "Property",
                                      "Pulse",
                                      "RandomNumber",
                                      "Rate",
                                      "RGBFeature",
                                      "Safety",
                                      "Scroll Wheel",
                                      "SingleKey",
                                      "Strobe",
                                      "TestRepeatingBooleanElement",
                                      "TestRepeatingNumberElement",
                                      "Toggle",
                                      "URLElement",
                                      "Value Selector",
                                      "ViewHatButtons",
                                      "VirtualAxis",
                                      "VirtualButton",
                                      "VirtualHatswitch",
                                      "XOR"};

/// The element's dictionary as it was read, with what the program knows and may have changed of it.
QVariantMap broughtUpToDate(QVariantMap dictionary, const QVariantMap &known)
{
    for (auto entry = known.begin(); entry != known.end(); ++entry)
        if (entry.key() != "Type")
            dictionary.insert(entry.key(), entry.value());
    return dictionary;
}

} // namespace

const ElementClass StandInElement::classObject{"StandInElement", ActionElement::classObject, nullptr, {}};
const ElementClass StandInItem::classObject{"StandInItem", CorvaneElement::classObject, nullptr, {}};

bool StandInElement::isTypeOfBlocks(const QString &type)
{
    return std::any_of(std::begin(blockTypes), std::end(blockTypes),
                       [&](const char *each) { return type == each; });
}

void StandInElement::makePointsForWires(ElementPage &page, const QVariantMap &wires)
{
    QHash<quint64, StandInElement *> standIns;
    QHash<quint64, const SingleConnection *> points;
    for (const auto &element : page.elements()) {
        if (auto *standIn = as<StandInElement>(element.get()))
            standIns.insert(element->identifier() >> 8, standIn);
        for (const auto &input : element->connections().inputs())
            points.insert(input->identifier(), input.get());
        for (const auto &output : element->connections().outputs())
            points.insert(output->identifier(), output.get());
    }
    if (standIns.isEmpty())
        return;

    // All points that an output feeds have its type.
    QHash<quint64, ConnectionType> types;
    for (auto wire = wires.begin(); wire != wires.end(); ++wire)
        for (const QVariant &end : {QVariant(wire.key()), wire.value()})
            if (const auto *point = points.value(identifierValue(end).value_or(0)))
                types.insert(identifierValue(wire.value()).value_or(0), point->type());

    const auto makePoint = [&](quint64 identifier, ConnectionType type) {
        StandInElement *standIn = standIns.value(identifier >> 8);
        if (!standIn)
            return;
        auto &rows = identifier & 0x80 ? standIn->inputRows_ : standIn->outputRows_;
        const size_t index = identifier & 0x7F;
        if (rows.size() <= index)
            rows.resize(index + 1);
        rows[index].type = type;
    };
    for (auto wire = wires.begin(); wire != wires.end(); ++wire) {
        const quint64 output = identifierValue(wire.value()).value_or(0);
        makePoint(identifierValue(wire.key()).value_or(0), types.value(output));
        makePoint(output, types.value(output));
    }
    for (StandInElement *standIn : std::as_const(standIns)) {
        for (auto *rows : {&standIn->inputRows_, &standIn->outputRows_})
            for (size_t i = 0; i < rows->size(); ++i)
                (*rows)[i].x =
                    standIn->backgroundImageSize().width() / double(rows->size() + 1) * double(i + 1);
        standIn->buildConnections();
    }
}

bool StandInElement::initWithDictionary(const QVariantMap &dictionary)
{
    dictionary_ = dictionary;
    return ActionElement::initWithDictionary(dictionary);
}

void StandInElement::hierarchyDidChange()
{
    ActionElement::hierarchyDidChange();
    // Shared values that no block watches are not written.
    sharedValues_.clear();
    if (const auto root = rootGroup())
        for (const QVariant &identifier : dictionary_.value("Identifiers").toList())
            sharedValues_.push_back(root->sharedValueController().addValueChangeObserver(
                identifierValue(identifier).value_or(0), [](auto...) {}));
}

QVariantMap StandInElement::dictRepresentation() const
{
    return broughtUpToDate(dictionary_, ActionElement::dictRepresentation());
}

std::shared_ptr<StandInItem> StandInItem::itemWithDictionary(const QVariantMap &dictionary)
{
    const QString type = dictionary.value("Type").toString();
    if ((type.isEmpty() && !isString(dictionary.value("Class"))) ||
        type == SharedValueController::elementPlistType)
        return nullptr;
    auto item = std::make_shared<StandInItem>();
    return item->initWithDictionary(dictionary) ? item : nullptr;
}

bool StandInItem::initWithDictionary(const QVariantMap &dictionary)
{
    dictionary_ = dictionary;
    return CorvaneElement::initWithDictionary(dictionary);
}

QVariantMap StandInItem::dictRepresentation() const
{
    return broughtUpToDate(dictionary_, CorvaneElement::dictRepresentation());
}
