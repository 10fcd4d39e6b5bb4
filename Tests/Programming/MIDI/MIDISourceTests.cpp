#include "Devices/Sources/SourceController.h"
#include "Programming/MIDI/MIDIActivitySource.h"
#include "Programming/MIDI/MIDISourceElement.h"
#include "Support/Programming.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

std::shared_ptr<VXMIDISource> piano()
{
    return std::make_shared<VXMIDISource>(VXMIDISource{"Piano", "Maker", "P 1", {{"Name", "Piano"}}});
}

TEST(MIDIActivitySource, IsKnownByItsDescriptorAndTellsOfItsOwnChanges)
{
    MIDIActivitySource entry(piano());
    EXPECT_EQ(entry.sourceDescriptor(), "MIDI:1:Maker:P 1:Piano");
    for (const char *pattern : {"MIDI:1:Maker:P 1:Piano", "midi:1:*:*:PIANO"})
        EXPECT_TRUE(entry.matchesSourceDescriptor(pattern)) << pattern;
    for (const char *pattern : {"MIDI:2:*:*:*", "HID:1:*:*:*", "MIDI:1:*:*:Organ", "MIDI:1:*:*"})
        EXPECT_FALSE(entry.matchesSourceDescriptor(pattern)) << pattern;

    int changes = 0;
    Observations observations;
    observations.observe(ActivitySourceChangedNotification, &entry, [&](const auto &) { ++changes; });
    for (const auto &changed : {piano(), entry.source()})
        post(VXMIDIManager_SourcePropertyChangedNotification, nullptr,
             {{VXMIDIManager_SourceKey, QVariant::fromValue(changed)}});
    EXPECT_EQ(changes, 1);
}

TEST(MIDISourceElement, FollowsItsSourceAsItComesAndGoes)
{
    struct Block : MIDISourceElement {
        const ElementClass &classOf() const override { return classObject; }
        std::shared_ptr<VXMIDISource> preferredSource() const override { return attached; }
        QString elementName() const override { return {}; }
        std::shared_ptr<VXMIDISource> attached;
    };
    const Programming programming({});
    const auto block = std::make_shared<Block>();
    ASSERT_TRUE(block->initWithDictionary({{"DetachedValue", 5}, {"UseDetachedValue", true}}));
    block->buildConnections();
    programming.page().addChildren({block});
    const auto output = [&] {
        block->currentPageController()->updatePages();
        return block->output().value();
    };
    EXPECT_EQ(output(), 5);

    MIDIActivitySource entry(piano());
    block->attached = entry.source();
    post(ActivitySourceChangedNotification, block.get());
    EXPECT_FALSE(block->source()) << "only MIDI sources count";
    post(SourceControllerDidAddSourceNotification, &entry);
    EXPECT_EQ(output(), 0);
    EXPECT_TRUE(entry.matchesAttributes(block->dictRepresentation().value("MIDISourceAttributes").toMap()));
    EXPECT_TRUE(block->settingsToolTip().endsWith("MIDI Source: Piano\nMIDI Channel: Any"));
    block->handleMIDIEvent({VXMIDIEvent::NoteOn, 1, 60, 90});
    EXPECT_EQ(output(), 90);

    block->sourceIsTerminating();
    EXPECT_EQ(output(), 5);
    block->attached = nullptr;
    post(SourceControllerDidRemoveSourceNotification, &entry);
    EXPECT_FALSE(block->source());
}

} // namespace
