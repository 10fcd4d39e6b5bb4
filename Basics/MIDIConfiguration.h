#pragma once

#include "Basics/VXMIDIAttributes.h"

#include "Platform/Notifications.h"

#include <set>
#include <vector>

/// The virtual MIDI outputs that the program offers to others, in display order.
class MIDIConfiguration : public Platform::Object
{
public:
    struct OutputDescriptor {
        VXMIDIAttributes attributes;
        bool enabled = true; ///< whether others see the output
    };
    std::vector<OutputDescriptor> outputDescriptors;

    MIDIConfiguration() = default;
    MIDIConfiguration(const MIDIConfiguration &other);

    /// One disabled output, named after the program.
    static std::shared_ptr<MIDIConfiguration> defaultConfiguration();
    /// From the stored form; entries of another form are left out.
    static std::shared_ptr<MIDIConfiguration> withDictionary(const QVariantMap &dictionary);
    /// From the names of the outputs, which is all that older releases stored.
    static std::shared_ptr<MIDIConfiguration> withArray(const QVariantList &names);
    QVariantMap dictionaryRepresentation() const;
    QVariantList arrayRepresentation() const;

    /// Takes the other's outputs in place of its own, and tells of those that got a new name.
    void mergeConfiguration(const MIDIConfiguration &other);

    /// The first output with that identifier, or null.
    const OutputDescriptor *virtualOutputDescriptorWithIdentifier(const QString &identifier) const;
    /// Nothing happens when there is one with the same identifier.
    void addVirtualOutputWithAttributes(const VXMIDIAttributes &attributes);
    /// Nothing happens without a name.
    void addVirtualOutputWithName(const QString &name);
    void removeVirtualOutputAtIndexes(const std::set<size_t> &indexes);
    std::vector<VXMIDIAttributes> enabledOutputAttributes() const;
};

/// Tells the "Identifier" and the new "Name" of an output; the sender is the configuration.
extern const Platform::NotificationName MIDIConfigurationVirtualOutputRenamedNotification;
