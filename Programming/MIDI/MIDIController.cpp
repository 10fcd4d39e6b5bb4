#include "Programming/MIDI/MIDIController.h"

#include "Basics/CorvanePrefs.h"
#include "Programming/MIDI/VXMIDI.h"

const Platform::NotificationName MIDIControllerDidApplyConfiguration{"MIDIControllerDidApplyConfiguration"};

MIDIConfiguration &MIDIController::currentConfiguration()
{
    static MIDIConfiguration none;
    const auto &configuration = CorvanePrefs::sharedPrefs().midiConfiguration;
    return configuration ? *configuration : none;
}

/// Answers the outputs that are to be open. They keep the unique ID that they get the first time.
static std::vector<VXMIDIManager::Output> openEnabledOutputs(bool &gaveUniqueID)
{
    VXMIDIManager &manager = VXMIDIManager::sharedManager();
    std::vector<VXMIDIManager::Output> outputs;
    for (auto &[attributes, enabled] : MIDIController::currentConfiguration().outputDescriptors) {
        if (!enabled)
            continue;
        const auto open = manager.updateVirtualOutputWithAttributes(attributes);
        outputs.push_back(open ? open : manager.openVirtualOutputWithAttributes(attributes));
        gaveUniqueID |= !attributes.uniqueID;
        attributes.uniqueID = outputs.back()->attributes.uniqueID;
    }
    return outputs;
}

void MIDIController::start()
{
    if (!CorvanePrefs::sharedPrefs().masterEnable)
        return;
    openEnabledOutputs(CorvanePrefs::sharedPrefs().needsToWrite);
    post(MIDIControllerDidApplyConfiguration);
}

void MIDIController::stop() { VXMIDIManager::sharedManager().flushManager(); }

void MIDIController::applyConfiguration(const MIDIConfiguration &configuration)
{
    currentConfiguration().mergeConfiguration(configuration);
    if (!CorvanePrefs::sharedPrefs().masterEnable)
        return stop();
    bool gaveUniqueID = false; // whoever applies a configuration writes the settings anyway
    const auto wanted = openEnabledOutputs(gaveUniqueID);
    for (const auto &output : std::vector(VXMIDIManager::sharedManager().localOutputs()))
        if (!std::ranges::count(wanted, output))
            VXMIDIManager::sharedManager().closeVirtualOutput(output);
    post(MIDIControllerDidApplyConfiguration);
}

void MIDIController::importMIDIOutputs(const std::vector<VXMIDIAttributes> &outputs)
{
    bool opened = false;
    for (const VXMIDIAttributes &attributes : outputs)
        if (!VXMIDIManager::sharedManager().outputWithAttributes(attributes)) {
            currentConfiguration().addVirtualOutputWithAttributes(attributes);
            VXMIDIManager::sharedManager().openVirtualOutputWithAttributes(attributes);
            opened = true;
        }
    if (opened)
        post(MIDIControllerDidApplyConfiguration);
}
