#include "Programming/MIDI/VXMIDI.h"

#include "Basics/Localizers.h"
#include "Platform/PropertyLists/Values.h"

using namespace Platform;

const NotificationName VXMIDIManager_SourcePropertyChangedNotification{
    "VXMIDIManager_SourcePropertyChangedNotification"};
const NotificationName VXMIDIManager_OutputsDidChangeNotification{
    "VXMIDIManager_OutputsDidChangeNotification"};
const NotificationName VXMIDIManager_OutputPropertyChangedNotification{
    "VXMIDIManager_OutputPropertyChangedNotification"};

QVariantMap dictionaryRepresentation(const VXMIDIAttributes &attributes)
{
    QVariantMap dictionary{{"Name", attributes.name}};
    if (!attributes.identifier.isEmpty())
        dictionary.insert("Identifier", attributes.identifier);
    if (attributes.uniqueID)
        dictionary.insert("UniqueID", *attributes.uniqueID);
    return dictionary;
}

std::optional<VXMIDIAttributes> attributesWithDictionary(const QVariantMap &dictionary)
{
    if (!isString(dictionary.value("Name")))
        return {};
    return VXMIDIAttributes{dictionary.value("Name").toString(), dictionary.value("Identifier").toString(),
                            integerValue(dictionary.value("UniqueID"))};
}

std::optional<MIDIControllerPair> pairOfController(quint32 controller)
{
    if (const quint32 coarse = controller % 32; controller < 64 && coarse <= 13 && coarse != 3 && coarse != 9)
        return MIDIControllerPair{coarse, coarse + 32};
    if (controller >= 98 && controller <= 101) // the numbers of parameters
        return MIDIControllerPair{controller | 1, controller & ~1U};
    return {};
}

VXMIDIManager &VXMIDIManager::sharedManager()
{
    static VXMIDIManager manager;
    return manager;
}

QString VXMIDIManager::noteName(quint32 note)
{
    static constexpr const char *names[] = {"C", "C♯", "D", "D♯", "E", "F", "F♯", "G", "G♯", "A", "A♯", "B"};
    return names[note % 12] + QString::number(int(note / 12) - 1);
}

QString VXMIDIManager::controllerName(quint32 controller)
{
    return localized("Controller") + ' ' + QString::number(controller);
}

VXMIDIManager::Output VXMIDIManager::outputWithAttributes(const VXMIDIAttributes &attributes) const
{
    for (const Output &output : outputs_)
        if (attributes.identifier.isEmpty() ? output->attributes.name == attributes.name
                                            : output->attributes.identifier == attributes.identifier)
            return output;
    return nullptr;
}

VXMIDIManager::Output VXMIDIManager::openVirtualOutputWithAttributes(const VXMIDIAttributes &attributes)
{
    const Output output = outputs_.emplace_back(new VXMIDIOutput{attributes});
    if (!attributes.uniqueID)
        output->attributes.uniqueID = qint32(qHash(attributes.identifier + attributes.name));
    post(VXMIDIManager_OutputsDidChangeNotification);
    return output;
}

VXMIDIManager::Output VXMIDIManager::updateVirtualOutputWithAttributes(const VXMIDIAttributes &attributes)
{
    const Output output = outputWithAttributes(attributes);
    if (output && std::exchange(output->attributes.name, attributes.name) != attributes.name)
        post(VXMIDIManager_OutputPropertyChangedNotification, nullptr,
             {{VXMIDIManager_OutputKey, QVariant::fromValue(output)}});
    return output;
}

void VXMIDIManager::closeVirtualOutput(const Output &output)
{
    if (std::erase(outputs_, Output(output)))
        post(VXMIDIManager_OutputsDidChangeNotification);
}

void VXMIDIManager::flushManager()
{
    while (!outputs_.empty())
        closeVirtualOutput(outputs_.back());
}
