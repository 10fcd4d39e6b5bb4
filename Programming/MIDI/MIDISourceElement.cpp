#include "Programming/MIDI/MIDISourceElement.h"

#include "Devices/Sources/SourceController.h"
#include "Platform/Log.h"
#include "Programming/MIDI/MIDIActivitySource.h"

using namespace Platform;

const NotificationName MIDISourceElementChanged{"MIDISourceElementChanged"};
const NotificationName MIDIControlElementChanged{"MIDIControlElementChanged"};
const NotificationName MIDINoteVelocityElementChanged{"MIDINoteVelocityElementChanged"};
const NotificationName MIDINoteElementChanged{"MIDINoteElementChanged"};

const Setting MIDISourceElement::settings[] = {
    {.key = "MIDISourceAttributes",
     .property = {},
     .field = {&MIDISourceElement::storedAttributes, &MIDISourceElement::changeAttributesTo},
     .reading = Reading::Dictionary},
    {.property = "MIDISourceAttributes",
     .field = {&MIDISourceElement::attributesProperty, &MIDISourceElement::changeAttributesTo},
     .touches = Face},
    {.key = "EventType", .field = &MIDISourceElement::eventType_},
    {.key = "Channel",
     .field = &MIDISourceElement::channel_,
     .reading = Reading::Int,
     .minimum = Limit{0, "channel <= 16"},
     .maximum = Limit{16, "channel <= 16"},
     .touches = Face},
    {.key = "FilterRepeatedEvents", .field = &MIDISourceElement::filterRepeatedEvents_},
    {.key = "DetachedValue", .field = &MIDISourceElement::detachedValue_, .touches = Result},
    {.key = "UseDetachedValue", .field = &MIDISourceElement::useDetachedValue_, .touches = Result},
};

const ElementClass MIDISourceElement::classObject{"MIDISourceElement",
                                                  ModifiedActionElement::classObject,
                                                  nullptr,
                                                  {.colors = BlockColors::MIDIInput,
                                                   .outputs = {{.type = ConnectionType::Integer, .y = 29}},
                                                   .settings = settings,
                                                   .changed = &MIDISourceElementChanged}};

MIDISourceElement::MIDISourceElement() : MIDIElement("MIDISourceAttributes")
{
    const auto follow = [this](const Notification &notification) {
        if (as<MIDIActivitySource>(notification.sender) && updateSource())
            requestOutput();
    };
    observations_.observe(SourceControllerDidAddSourceNotification, follow);
    observations_.observe(SourceControllerDidRemoveSourceNotification, follow);
    observations_.observe(ActivitySourceChangedNotification,
                          [this, follow](const Notification &notification) {
                              if (!source_)
                                  follow(notification);
                          });
}

/// Answers whether it is another.
bool MIDISourceElement::updateSource()
{
    const auto preferred = preferredSource();
    if (preferred)
        attributes_ = preferred->attributes;
    if (std::exchange(source_, preferred) == preferred)
        return false;
    redraw();
    post(MIDISourceElementChanged, this);
    return true;
}

void MIDISourceElement::sourceIsTerminating()
{
    if (useDetachedValue_)
        eventValue_ = detachedValue_;
    if (output().value() != eventValue_)
        requestOutput();
}

void MIDISourceElement::requestOutput()
{
    requestPageUpdates();
    validValue_ = true;
}

bool MIDISourceElement::initWithDictionary(const QVariantMap &dictionary)
{
    if (dictionary.contains("MIDISourceAttributes"))
        return MIDIElement::initWithDictionary(dictionary);

    // Older documents name the source with loose keys.
    QVariantMap converted = dictionary;
    QVariantMap attributes{{"Index", 0}};
    for (const QString key : {"Name", "Manufacturer", "Model", "Index"}) {
        const QVariant value = converted.take("Source" + key);
        if (!value.isValid())
            continue;
        if (!(key == "Index" ? isNumber(value) : isString(value)))
            return logNotA("object", key == "Index" ? "number" : "text");
        attributes.insert(key, value);
    }
    converted.insert("MIDISourceAttributes", attributes);
    return MIDIElement::initWithDictionary(attributes.size() == 4 ? converted : dictionary);
}

void MIDISourceElement::handleMIDIEvent(const VXMIDIEvent &event)
{
    const std::optional<qint32> value = decode(event);
    if (!value || (*value == eventValue_ && filterRepeatedEvents_))
        return;
    eventValue_ = *value;
    validValue_ = true;
    checkForUpdates();
}

void MIDISourceElement::checkForUpdates()
{
    if (modifiersSatisfied() || (useIncorrectModifierValue() && output().value() != incorrectModifierValue()))
        requestOutput();
}

bool MIDISourceElement::modifierChanged(ModifierElement &modifier)
{
    const bool changed = ModifiedActionElement::modifierChanged(modifier);
    if (changed && updateOnModifierChange())
        checkForUpdates();
    return changed;
}

bool MIDISourceElement::updateOutputValue(bool actionsEnabled)
{
    const qint32 value = source_             ? gatedValue(eventValue_).value_or(output().value())
                         : useDetachedValue_ ? detachedValue_
                                             : output().value();
    if ((validValue_ || Pass::current.isAnew()) && (value != output().value() || !filterRepeatedEvents_)) {
        setOutput(value, actionsEnabled);
        validValue_ = false;
    }
    return true;
}

void MIDISourceElement::determineInitialValue()
{
    ModifiedActionElement::determineInitialValue();
    setOutput(!source_ ? detachedValue_ : useIncorrectModifierValue() ? incorrectModifierValue() : 0, false);
}

void MIDISourceElement::wasAddedToParent()
{
    ModifiedActionElement::wasAddedToParent();
    updateSource();
    determineInitialValue();
}

void MIDISourceElement::settingChanged(const Setting &setting)
{
    ModifiedActionElement::settingChanged(setting);
    if (setting.touches & Effect)
        eventValue_ = 0;
    if (parent() && updateSource()) {
        validValue_ = true;
        requestSettling();
    }
}

void MIDISourceElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue = endpointName();
    builder.backgroundSecondaryValue = elementName();
}

/// Tool tips tell the values of a block only while its source is attached.
static QString lineWithoutValue(KnownText line) { return localized(line, QString()); }

QStringList MIDISourceElement::settingsLines() const
{
    const QString channel = channel_ ? QString::number(channel_) : localized("Any");
    return ModifiedActionElement::settingsLines()
           << localized("MIDI Source: %@", source_ ? source_->name : QString())
           << localized("MIDI Channel: %@", source_ ? channel : QString());
}

// Notes

const Setting MIDINoteVelocityElement::settings[] = {
    dataByteSetting("NoteNumber", &MIDINoteVelocityElement::noteNumber_, "noteNumber <= 0x7F"),
};

std::optional<qint32> MIDINoteVelocityElement::decode(const VXMIDIEvent &event)
{
    return event.number == noteNumber_ ? std::optional(event.value) : std::nullopt;
}

QStringList MIDINoteVelocityElement::settingsLines() const
{
    return MIDISourceElement::settingsLines() << lineWithoutValue("MIDI Note: %@");
}

const Setting MIDINoteElement::settings[] = {
    {.key = "Threshold",
     .field = &MIDINoteElement::threshold_,
     .minimum = Limit{1, "threshold > 0"},
     .maximum = Limit{0x7F, "threshold <= 0x7F"}},
};

bool MIDINoteElement::holdsNote(const VXMIDIEvent &event) const
{
    return event.type == VXMIDIEvent::NoteOn && event.value >= qint32(threshold_);
}

std::optional<qint32> MIDINoteElement::decode(const VXMIDIEvent &event)
{
    return event.number == noteNumber_ ? std::optional<qint32>(holdsNote(event)) : std::nullopt;
}

QStringList MIDINoteElement::settingsLines() const
{
    return MIDINoteVelocityElement::settingsLines() << lineWithoutValue("Velocity Threshold: %@");
}

// Groups of notes

template <bool isOn>
bool MIDINoteGroupElement::changeNotesTo(const QVariant &numbers)
{
    QVariantList taken;
    for (const QVariant &number : numbers.toList()) {
        if (!isNumber(number))
            logNotA("noteNumberObject", "number");
        else if (*unsignedIntegerValue(number) > 0x7F)
            logFailed("noteNumber <= 0x7F");
        else
            taken << *unsignedIntValue(number);
    }
    return std::exchange(notes_[isOn], taken) != taken;
}

constexpr auto noLogicType =
    "logicType == ActionElementLogicType_OR || logicType == ActionElementLogicType_AND";

const Setting MIDINoteGroupElement::settings[] = {
    {.key = "OnNotes",
     .field = {&MIDINoteGroupElement::notes<true>, &MIDINoteGroupElement::changeNotesTo<true>},
     .reading = Reading::Array},
    {.key = "OffNotes",
     .field = {&MIDINoteGroupElement::notes<false>, &MIDINoteGroupElement::changeNotesTo<false>},
     .reading = Reading::Array},
    {.key = "LogicType",
     .field = &MIDINoteGroupElement::logicType_,
     .minimum = Limit{All, noLogicType},
     .maximum = Limit{Any, noLogicType}},
};

MIDINoteGroupElement::GroupState MIDINoteGroupElement::groupStateForNote(quint32 note) const
{
    return notes_[true].contains(QVariant(note))    ? OnNote
           : notes_[false].contains(QVariant(note)) ? OffNote
                                                    : NotInGroup;
}

void MIDINoteGroupElement::doPutNote(quint32 note, GroupState state)
{
    QVariantList on = notes_[true];
    QVariantList off = notes_[false];
    on.removeAll(QVariant(note));
    off.removeAll(QVariant(note));
    if (state != NotInGroup)
        (state == OnNote ? on : off) << note;
    restoreProperties({{"OnNotes", on}, {"OffNotes", off}});
}

std::optional<qint32> MIDINoteGroupElement::decode(const VXMIDIEvent &event)
{
    held_[event.number & 0x7F] = holdsNote(event);
    qsizetype met = 0;
    for (const bool isOn : {false, true})
        for (const QVariant &number : std::as_const(notes_[isOn]))
            met += held_[number.toUInt()] == isOn;
    return met > 0 && (logicType_ == Any || met == notes_[false].size() + notes_[true].size());
}

QStringList MIDINoteGroupElement::settingsLines() const
{
    return MIDINoteElement::settingsLines()
           << (logicType_ == All ? localized("Type: All Notes") : localized("Type: Any Note"))
           << localized("%d notes required to be ON", int(notes_[true].size()))
           << localized("%d notes required to be OFF", int(notes_[false].size()));
}

namespace
{

constexpr qint32 greatestOf14Bits = 0x3FFF;

struct MIDIAfterTouchElement : MIDINoteVelocityElement {
    QString elementName() const override { return nameAtSource(localized("%@ After Touch", noteName())); }
};

struct MIDIPitchWheelElement : MIDISourceElement {
    qint32 greatestValue() const override { return greatestOf14Bits; }
};

struct MIDIControlElement : MIDISourceElement {
    std::optional<qint32> decode(const VXMIDIEvent &event) override
    {
        const auto pair = pairOfController(controlNumber);
        if (pair && event.number == pair->coarse)
            return event.value << 7 | (eventValue() & 0x7F);
        if (pair && event.number == pair->fine)
            return (eventValue() & 0x3F80) | event.value;
        return event.number == controlNumber ? std::optional(event.value) : std::nullopt;
    }

    qint32 greatestValue() const override { return combines() ? greatestOf14Bits : 0x7F; }
    QString elementName() const override
    {
        return nameAtSource(VXMIDIManager::controllerName(controlNumber));
    }
    QStringList settingsLines() const override
    {
        return MIDISourceElement::settingsLines()
               << lineWithoutValue("Controller Name: %@")
               << (combines() ? localized("Output Value: Combined course and fine values")
                              : localized("Output Value: Controller value only"));
    }

    bool combines() const { return combineCoarseAndFine && pairOfController(controlNumber); }
    QVariant canCombine() const { return pairOfController(controlNumber).has_value(); }
    QVariant storedCombine() const
    {
        return pairOfController(controlNumber) ? combineCoarseAndFine : QVariant();
    }
    bool takeCombine(const QVariant &value)
    {
        combineCoarseAndFine = value.toBool();
        return true;
    }

    quint32 controlNumber = 0;
    bool combineCoarseAndFine = true;
};

const Setting controlSettings[] = {
    dataByteSetting("ControlNumber", &MIDIControlElement::controlNumber, "controlNumber <= 0x7F",
                    Face | Effect),
    {.key = "CombineCoarseAndFine",
     .property = {},
     .field = {&MIDIControlElement::storedCombine, &MIDIControlElement::takeCombine},
     .reading = Reading::Bool},
    {.property = "CombineCoarseAndFine", .field = &MIDIControlElement::combineCoarseAndFine},
    {.property = "CanCombineCoarseAndFine", .field = {&MIDIControlElement::canCombine}},
};

// The types

const MIDIType pitchWheel{
    {"MIDIPitchWheelElement",
     MIDISourceElement::classObject,
     makeMIDIElement<MIDIPitchWheelElement, pitchWheel>,
     {.type = "MIDIPitchWheel", .name = "MIDI Pitch Wheel", .icon = "ElementIcon/MIDIPitchWheel"}},
    "Pitch Wheel"};

const MIDIType channelPressure{{"MIDIChannelPressureElement",
                                MIDISourceElement::classObject,
                                makeMIDIElement<MIDISourceElement, channelPressure>,
                                {.type = "MIDIChannelPressure",
                                 .name = "MIDI Channel Pressure",
                                 .icon = "ElementIcon/MIDIChannelPressure"}},
                               "Channel Pressure"};

const MIDIType program{
    {"MIDIProgramChangeElement",
     MIDISourceElement::classObject,
     makeMIDIElement<MIDISourceElement, program>,
     {.type = "MIDIProgramChange", .name = "MIDI Program Change", .icon = "ElementIcon/MIDIProgramChange"}},
    "Program Change"};

const MIDIType control{{"MIDIControlElement",
                        MIDISourceElement::classObject,
                        makeMIDIElement<MIDIControlElement, control>,
                        {.type = "MIDIControl",
                         .name = "MIDI Controller",
                         .icon = "ElementIcon/MIDIControlChange",
                         .settings = controlSettings,
                         .changed = &MIDIControlElementChanged}},
                       "Controller"};

const MIDIType velocity{{"MIDINoteVelocityElement",
                         MIDISourceElement::classObject,
                         makeMIDIElement<MIDINoteVelocityElement, velocity>,
                         {.type = "MIDINoteVelocity",
                          .name = "MIDI Note Velocity",
                          .icon = "ElementIcon/MIDINoteVelocity",
                          .settings = MIDINoteVelocityElement::settings,
                          .changed = &MIDINoteVelocityElementChanged}},
                        "Note Velocity"};

const MIDIType afterTouch{
    {"MIDIAfterTouchElement",
     velocity,
     makeMIDIElement<MIDIAfterTouchElement, afterTouch>,
     {.type = "MIDIAfterTouch", .name = "MIDI After Touch", .icon = "ElementIcon/MIDIAfterTouch"}},
    "Note After Touch"};

const MIDIType noteInput{{"MIDINoteElement",
                          velocity,
                          makeMIDIElement<MIDINoteElement, noteInput>,
                          {.type = "MIDINote",
                           .name = "MIDI Note",
                           .icon = "ElementIcon/MIDINote",
                           .outputs = {{.type = ConnectionType::Binary, .y = 29}},
                           .settings = MIDINoteElement::settings,
                           .changed = &MIDINoteElementChanged}},
                         "Note"};

const MIDIType noteGroup{{"MIDINoteGroupElement",
                          noteInput,
                          makeMIDIElement<MIDINoteGroupElement, noteGroup>,
                          {.type = "MIDINoteGroup",
                           .name = "MIDI Note Group",
                           .icon = "ElementIcon/MIDINote",
                           .settings = MIDINoteGroupElement::settings}},
                         "Note Group"};

} // namespace
