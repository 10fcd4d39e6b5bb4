#include "Basics/MIDIConfiguration.h"

#include "Basics/ElementIdentifier.h"

#include "Platform/PropertyLists/Values.h"

#include <algorithm>

using namespace Platform;

const NotificationName
    MIDIConfigurationVirtualOutputRenamedNotification("MIDIConfigurationVirtualOutputRenamedNotification");

namespace
{

using OutputDescriptor = MIDIConfiguration::OutputDescriptor;

OutputDescriptor newOutput(const QString &name, bool enabled)
{
    return {{name, QString::number(generateIdentifier(), 16).toUpper(), {}}, enabled};
}

std::optional<OutputDescriptor> outputFrom(const QVariant &stored)
{
    const QVariantMap entry = stored.toMap();
    const QVariant uniqueID = entry.value("UniqueID");
    if (!isString(entry.value("Name")) || !isString(entry.value("Identifier")) ||
        !isNumber(entry.value("Enabled")) || (uniqueID.isValid() && !isNumber(uniqueID)))
        return std::nullopt;
    return OutputDescriptor{
        {entry.value("Name").toString(), entry.value("Identifier").toString(), integerValue(uniqueID)},
        entry.value("Enabled").toBool()};
}

} // namespace

MIDIConfiguration::MIDIConfiguration(const MIDIConfiguration &other)
    : Object(), outputDescriptors(other.outputDescriptors)
{
}

std::shared_ptr<MIDIConfiguration> MIDIConfiguration::defaultConfiguration()
{
    auto configuration = std::make_shared<MIDIConfiguration>();
    configuration->outputDescriptors = {newOutput("Gantrix", false)};
    return configuration;
}

std::shared_ptr<MIDIConfiguration> MIDIConfiguration::withDictionary(const QVariantMap &dictionary)
{
    auto configuration = std::make_shared<MIDIConfiguration>();
    for (const QVariant &entry : dictionary.value("VirtualOutputs").toList()) {
        if (const auto output = outputFrom(entry))
            configuration->outputDescriptors.push_back(*output);
    }
    return configuration;
}

std::shared_ptr<MIDIConfiguration> MIDIConfiguration::withArray(const QVariantList &names)
{
    auto configuration = std::make_shared<MIDIConfiguration>();
    for (const QVariant &name : names) {
        if (isString(name) && !configuration->arrayRepresentation().contains(name))
            configuration->outputDescriptors.push_back(newOutput(name.toString(), true));
    }
    return configuration;
}

QVariantMap MIDIConfiguration::dictionaryRepresentation() const
{
    QVariantList outputs;
    for (const OutputDescriptor &output : outputDescriptors) {
        const auto &[name, identifier, uniqueID] = output.attributes;
        QVariantMap entry{{"Name", name}, {"Identifier", identifier}, {"Enabled", output.enabled}};
        if (uniqueID)
            entry.insert("UniqueID", *uniqueID);
        outputs.append(entry);
    }
    return {{"VirtualOutputs", outputs}};
}

QVariantList MIDIConfiguration::arrayRepresentation() const
{
    QVariantList names;
    for (const OutputDescriptor &output : outputDescriptors)
        names.append(output.attributes.name);
    return names;
}

void MIDIConfiguration::mergeConfiguration(const MIDIConfiguration &other)
{
    for (const auto &[attributes, enabled] : other.outputDescriptors) {
        const OutputDescriptor *own = virtualOutputDescriptorWithIdentifier(attributes.identifier);
        if (own && own->attributes.name != attributes.name)
            post(MIDIConfigurationVirtualOutputRenamedNotification, this,
                 {{"Identifier", attributes.identifier}, {"Name", attributes.name}});
    }
    outputDescriptors = other.outputDescriptors;
}

const OutputDescriptor *
MIDIConfiguration::virtualOutputDescriptorWithIdentifier(const QString &identifier) const
{
    const auto found = std::ranges::find(outputDescriptors, identifier, [](const OutputDescriptor &output) {
        return output.attributes.identifier;
    });
    return found == outputDescriptors.end() ? nullptr : &*found;
}

void MIDIConfiguration::addVirtualOutputWithAttributes(const VXMIDIAttributes &attributes)
{
    if (!virtualOutputDescriptorWithIdentifier(attributes.identifier))
        outputDescriptors.push_back({attributes, true});
}

void MIDIConfiguration::addVirtualOutputWithName(const QString &name)
{
    if (!name.isEmpty())
        outputDescriptors.push_back(newOutput(name, true));
}

void MIDIConfiguration::removeVirtualOutputAtIndexes(const std::set<size_t> &indexes)
{
    for (auto index = indexes.rbegin(); index != indexes.rend(); ++index)
        outputDescriptors.erase(outputDescriptors.begin() + *index);
}

std::vector<VXMIDIAttributes> MIDIConfiguration::enabledOutputAttributes() const
{
    std::vector<VXMIDIAttributes> result;
    for (const auto &[attributes, enabled] : outputDescriptors) {
        if (enabled)
            result.push_back(attributes);
    }
    return result;
}
