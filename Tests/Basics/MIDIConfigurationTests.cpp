#include "Basics/MIDIConfiguration.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

QVariantMap stored(const QVariantList &outputs) { return {{"VirtualOutputs", outputs}}; }
QVariantMap output(const QString &name, const QString &identifier)
{
    return {{"Name", name}, {"Identifier", identifier}, {"Enabled", true}};
}
QVariantMap with(QVariantMap entry, const QString &key, const QVariant &value)
{
    entry.insert(key, value);
    return entry;
}

TEST(MIDIConfiguration, ReadsWhatIsWellFormedAndWritesItBack)
{
    const QVariantMap plain = output("Plain", "A1");
    const QVariantMap opened = with(output("Opened", "A2"), "UniqueID", -17);
    const auto configuration = MIDIConfiguration::withDictionary(
        stored({plain, with(plain, "UniqueID", "17"), "text", with(plain, "Enabled", "YES"),
                output("Plain", "a1"), with(plain, "Name", 5), opened}));
    EXPECT_EQ(configuration->dictionaryRepresentation(), stored({plain, output("Plain", "a1"), opened}));
    EXPECT_EQ(configuration->arrayRepresentation(), QVariantList({"Plain", "Plain", "Opened"}));
    EXPECT_TRUE(MIDIConfiguration::withDictionary({{"VirtualOutputs", "text"}})->outputDescriptors.empty());
}

TEST(MIDIConfiguration, OlderNamesBecomeEnabledOutputs)
{
    const auto outputs = MIDIConfiguration::withArray({"A", "B", 7, "A"})->outputDescriptors;
    ASSERT_EQ(outputs.size(), 2u);
    EXPECT_EQ(outputs[0].attributes.name, "A");
    EXPECT_EQ(outputs[1].attributes.name, "B");
    EXPECT_NE(outputs[0].attributes.identifier, outputs[1].attributes.identifier);
    EXPECT_TRUE(outputs[0].enabled && outputs[1].enabled);
    EXPECT_FALSE(outputs[0].attributes.uniqueID);
}

TEST(MIDIConfiguration, MergingTellsOfNewNamesOnly)
{
    MIDIConfiguration configuration;
    configuration.addVirtualOutputWithAttributes({"Piano", "1", {}});
    configuration.addVirtualOutputWithAttributes({"Drums", "2", {}});
    configuration.addVirtualOutputWithAttributes({"Also 2", "2", {}});
    ASSERT_EQ(configuration.outputDescriptors.size(), 2u);

    MIDIConfiguration edited(configuration);
    edited.outputDescriptors[0].attributes.name = "Organ";
    edited.removeVirtualOutputAtIndexes({1});
    edited.addVirtualOutputWithName("New");
    edited.addVirtualOutputWithName("");
    EXPECT_EQ(configuration.arrayRepresentation(), QVariantList({"Piano", "Drums"}));

    std::vector<QVariantMap> renamed;
    Platform::Observations observations;
    observations.observe(
        MIDIConfigurationVirtualOutputRenamedNotification, &configuration,
        [&](const Platform::Notification &notification) { renamed.push_back(notification.info); });
    configuration.mergeConfiguration(edited);
    EXPECT_THAT(renamed, ElementsAre(QVariantMap{{"Identifier", "1"}, {"Name", "Organ"}}));
    EXPECT_EQ(configuration.dictionaryRepresentation(), edited.dictionaryRepresentation());
}

TEST(MIDIConfiguration, TheFirstOfEqualIdentifiersIsFound)
{
    const auto configuration =
        MIDIConfiguration::withDictionary(stored({output("First", "1"), output("Second", "1")}));
    ASSERT_TRUE(configuration->virtualOutputDescriptorWithIdentifier("1"));
    EXPECT_EQ(configuration->virtualOutputDescriptorWithIdentifier("1")->attributes.name, "First");
    EXPECT_FALSE(configuration->virtualOutputDescriptorWithIdentifier("2"));
}

} // namespace
