#include "Basics/CorvanePrefs.h"

#include "Basics/ProgramRole.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"

#include <QDir>

#include <gmock/gmock.h>

using namespace testing;
using namespace Platform;

class CorvanePrefsTest : public Test
{
protected:
    /// What a new process would find.
    std::unique_ptr<CorvanePrefs> start() { return std::unique_ptr<CorvanePrefs>(new CorvanePrefs); }

    static void store(const QVariantMap &values, const QString &domain = "com.halvex.Gantrix4")
    {
        PreferenceDomain store(domain);
        for (const auto &[key, value] : values.asKeyValueRange())
            store.setValue(key, value);
        ASSERT_TRUE(store.synchronize());
    }
    static QVariant stored(const QString &key)
    {
        PreferenceDomain store("com.halvex.Gantrix4");
        store.synchronize();
        return store.value(key);
    }

    const QString support_ = Folders::home() + "/.local";
    const QString legacyFile_ = Folders::data() + "/Legacy Settings.plist";
    const QVariantMap handled_{{"kPre450PreferencesHandled", false}, {"Pre4PreferencesHandled", false}};
};

namespace
{

Color rgb(double red, double green, double blue, double alpha = 1)
{
    return Color(Color::CalibratedRGB, {red, green, blue, alpha});
}

MATCHER_P(LooksLike, color, "") { return arg.vxw_isEqualToColor(color); }

TEST_F(CorvanePrefsTest, SettingsSurviveARestart)
{
    store({{"NSWindow Frame Main", "0 0 100 100"}});
    auto prefs = start();
    EXPECT_EQ(stored("UserWritten"), QVariant(false));
    EXPECT_EQ(prefs->midiConfiguration->arrayRepresentation(), QVariantList({"Gantrix"}));
    EXPECT_TRUE(prefs->needsToWrite);

    prefs->masterEnable = false;
    prefs->keystrokesKeyboardLayout = CorvanePrefs::JIS;
    prefs->outputDelay = 0.5;
    prefs->midiNoteNameOctaveOffset = -2;
    prefs->betaProgrammingVersion = "4.5.0b2";
    prefs->workspaceMajorGridColor.setColor(rgb(1, 0, 0));
    prefs->midiConfiguration->addVirtualOutputWithName("Organ");
    EXPECT_TRUE(prefs->writeToDisk(true));
    EXPECT_TRUE(prefs->writeToDisk(false));
    EXPECT_FALSE(prefs->needsToWrite);

    prefs = start();
    EXPECT_FALSE(prefs->masterEnable);
    EXPECT_TRUE(prefs->helperEnabled);
    EXPECT_EQ(prefs->keystrokesKeyboardLayout, CorvanePrefs::JIS);
    EXPECT_EQ(prefs->outputDelay, 0.5);
    EXPECT_EQ(prefs->midiNoteNameOctaveOffset, -2);
    EXPECT_EQ(prefs->betaProgrammingVersion, "4.5.0b2");
    EXPECT_TRUE(prefs->userWrittenPrefs);
    EXPECT_THAT(prefs->workspaceMajorGridColor.color(), LooksLike(rgb(1, 0, 0)));
    EXPECT_EQ(prefs->midiConfiguration->arrayRepresentation(), QVariantList({"Gantrix", "Organ"}));
    EXPECT_FALSE(prefs->needsToWrite);

    prefs->betaProgrammingVersion.clear();
    EXPECT_TRUE(prefs->writeToDisk(false));
    EXPECT_FALSE(stored("BetaProgrammingVersion").isValid());
    EXPECT_EQ(stored("NSWindow Frame Main"), "0 0 100 100");
}

TEST_F(CorvanePrefsTest, ValuesOfTheWrongKindAreIgnored)
{
    store({{"Master Enable", "NO"},
           {"UserWritten", 1},
           {"OutputDelay", false},
           {"WorkspaceHorizGrid", 0},
           {"WorkspaceVertGrid", 8},
           {"BetaProgrammingVersion", 450},
           {"WorkspaceMajorGridColor", 3},
           {"MIDIConfiguration", "text"}});
    const auto prefs = start();
    EXPECT_TRUE(prefs->masterEnable);
    EXPECT_FALSE(prefs->userWrittenPrefs);
    EXPECT_EQ(prefs->outputDelay, 2);
    EXPECT_EQ(prefs->workspaceHorizGrid, 10);
    EXPECT_EQ(prefs->workspaceVertGrid, 8);
    EXPECT_EQ(prefs->betaProgrammingVersion, "");
    EXPECT_FALSE(prefs->midiConfiguration);
    EXPECT_FALSE(stored("MIDIConfiguration").isValid());
}

TEST_F(CorvanePrefsTest, ADamagedFileIsKeptAside)
{
    const QString path = PreferenceDomain("com.halvex.Gantrix4").path();
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("bplist00 no more") > 0);
    file.close();

    LogCapture log;
    EXPECT_TRUE(start()->masterEnable);
    EXPECT_EQ(stored("Master Enable"), QVariant(true));
    QStringList contents;
    for (const QFileInfo &info : QFileInfo(path).dir().entryInfoList(QDir::Files)) {
        QFile found(info.filePath());
        ASSERT_TRUE(found.open(QFile::ReadOnly));
        contents += found.readAll();
    }
    EXPECT_THAT(contents, Contains("bplist00 no more"));
}

TEST_F(CorvanePrefsTest, AFailedWriteIsTriedAgain)
{
    store(handled_);
    const auto prefs = start();
    ASSERT_TRUE(prefs->writeToDisk(false));
    const QString folder = QFileInfo(prefs->userPreferencesPath()).path();
    ASSERT_TRUE(QDir().rename(folder, folder + " away"));
    ASSERT_TRUE(QFile(folder).open(QFile::WriteOnly));

    LogCapture log;
    prefs->masterEnable = false;
    EXPECT_FALSE(prefs->writeToDisk(false));
    EXPECT_TRUE(prefs->needsToWrite);
    EXPECT_FALSE(log.messages().isEmpty());

    ASSERT_TRUE(QFile::remove(folder) && QDir().rename(folder + " away", folder));
    EXPECT_TRUE(prefs->writeToDiskIfNeeded());
    EXPECT_EQ(stored("Master Enable"), QVariant(false));
}

TEST_F(CorvanePrefsTest, OldProgrammingWaitsUntilItIsSavedElsewhere)
{
    const QVariantList programming{QVariantMap{{"Title", "Mine"}}};
    const QVariantMap types{{"1:2", QVariantMap()}};
    store(
        {{"RootGroup", programming}, {"DeviceTypes", types}, {"VirtualDevices", QVariantList()}, {"HID", 1}});
    EXPECT_EQ(start()->rootGroupArray(), programming);
    for (const char *key : {"RootGroup", "DeviceTypes", "VirtualDevices", "HID"})
        EXPECT_FALSE(stored(key).isValid()) << key;

    // The program ended before anything else was written.
    auto prefs = start();
    EXPECT_EQ(prefs->rootGroupArray(), programming);
    EXPECT_EQ(prefs->deviceTypesDict(), types);
    EXPECT_TRUE(prefs->virtualDevices().isEmpty());
    prefs->legacyValuesWereSaved({"RootGroup"});
    EXPECT_EQ(prefs->rootGroupArray(), programming);
    EXPECT_TRUE(prefs->writeToDisk(true));

    prefs = start();
    EXPECT_TRUE(prefs->rootGroupArray().isEmpty());
    EXPECT_EQ(prefs->deviceTypesDict(), types);
    prefs->legacyValuesWereSaved({"DeviceTypes"});
    EXPECT_FALSE(QFile::exists(legacyFile_));
}

TEST_F(CorvanePrefsTest, OldProgrammingStaysWhereItIsWhenItCannotBeMoved)
{
    const QVariantList programming{QVariantMap{{"Title", "Mine"}}};
    store({{"RootGroup", programming}});
    ASSERT_TRUE(QFile(support_).open(QFile::WriteOnly));
    LogCapture log;
    start();
    EXPECT_EQ(stored("RootGroup"), programming);
    EXPECT_EQ(stored("Pre4PreferencesHandled"), QVariant(true));

    ASSERT_TRUE(QFile::remove(support_));
    const auto prefs = start();
    EXPECT_TRUE(prefs->writeToDisk(false));
    EXPECT_FALSE(stored("RootGroup").isValid());
    EXPECT_EQ(start()->rootGroupArray(), programming);
}

TEST_F(CorvanePrefsTest, SettingsOfTheOldestReleasesAreTakenOnce)
{
    store({{"OutputDelay", 3.0}, {"RootGroup", QVariantList{"newer"}}, {"WorkspaceHorizGrid", 12}});
    store({{"OutputDelay", "5"}, {"OutputClear", "0"}, {"WorkspaceVisibleGrid", 0}, {"Master Enable", false}},
          "com.halvex.GantrixPrefs");
    store({{"RootGroup", QVariantList{"older"}}}, "com.halvex.Gantrix");
    auto prefs = start();
    EXPECT_EQ(prefs->outputDelay, 5);
    EXPECT_FALSE(prefs->outputClear);
    EXPECT_FALSE(prefs->workspaceVisibleGrid);
    EXPECT_EQ(prefs->workspaceHorizGrid, 12);
    EXPECT_TRUE(prefs->masterEnable);
    EXPECT_EQ(prefs->rootGroupArray(), QVariantList{"older"});

    prefs->outputDelay = 1;
    EXPECT_TRUE(prefs->writeToDisk(false));
    EXPECT_EQ(start()->outputDelay, 1);
}

TEST_F(CorvanePrefsTest, ColorsFollowTheAppearance)
{
    const QByteArray foreign("\x04\x0bstreamtyped\x81\xe8\x03");
    store(handled_);
    store({{"WorkspaceEnabledBackgroundColor", rgb(0.9995, 1, 1).vxw_archivedData()},
           {"WorkspaceMajorGridColor", "NSCalibratedRGBColorSpace 1 0 0 1"},
           {"WorkspaceMinorGridColor", foreign},
           {"WorkspaceMinorGridDarkAquaColor", rgb(0, 0, 1).vxw_archivedData()}});
    auto prefs = start();
    EXPECT_THAT(prefs->workspaceEnabledBackgroundColor.color(), LooksLike(rgb(1, 1, 1)));
    EXPECT_THAT(prefs->workspaceMajorGridColor.color(), LooksLike(rgb(1, 0, 0)));
    EXPECT_THAT(prefs->workspaceMinorGridColor.color(),
                LooksLike(prefs->workspaceMinorGridColor.defaultColor()));
    AppearanceColor::isDarkAqua = true;
    EXPECT_THAT(prefs->workspaceMajorGridColor.color(), LooksLike(rgb(1, 0, 0)));
    EXPECT_THAT(prefs->workspaceMinorGridColor.color(), LooksLike(rgb(0, 0, 1)));
    prefs->workspaceMajorGridColor.setColor(prefs->workspaceMajorGridColor.defaultColor());
    prefs->workspaceMinorGridColor.setColor(rgb(0, 1, 0));
    EXPECT_TRUE(prefs->writeToDisk(false));

    EXPECT_FALSE(stored("WorkspaceEnabledBackgroundColor").isValid());
    EXPECT_FALSE(stored("WorkspaceMajorGridDarkAquaColor").isValid());
    EXPECT_EQ(stored("WorkspaceMajorGridColor"), rgb(1, 0, 0).vxw_archivedData());
    EXPECT_EQ(stored("WorkspaceMinorGridColor"), foreign);

    AppearanceColor::isDarkAqua = false;
    prefs = start();
    prefs->workspaceMinorGridColor.setColor(prefs->workspaceMinorGridColor.defaultColor());
    EXPECT_TRUE(prefs->writeToDisk(false));
    EXPECT_FALSE(stored("WorkspaceMinorGridColor").isValid());
}

TEST_F(CorvanePrefsTest, GridColorsOfOlderReleasesGiveWay)
{
    store({{"Pre4PreferencesHandled", true},
           {"WorkspaceMajorGridColor", rgb(0.85, 0.85, 0.85).vxw_archivedData()},
           {"WorkspaceMinorGridColor", rgb(0.94, 0.94, 0.94).vxw_archivedData()}});
    start();
    EXPECT_FALSE(stored("WorkspaceMajorGridColor").isValid());
    EXPECT_TRUE(stored("WorkspaceMinorGridColor").isValid());
}

TEST_F(CorvanePrefsTest, TheHelperReadsWhatTheEngineNeedsAndNeverWrites)
{
    setProgramRole(ProgramRole::Helper);
    store({{"Master Enable", false}, {"OutputDelay", 9}, {"RootGroup", QVariantList{"mine"}}});
    const auto prefs = start();
    EXPECT_FALSE(prefs->masterEnable);
    EXPECT_EQ(prefs->outputDelay, 2);
    EXPECT_EQ(prefs->rootGroupArray(), QVariantList{"mine"});
    LogCapture log;
    EXPECT_FALSE(prefs->writeToDisk(false));
    EXPECT_FALSE(stored("Pre4PreferencesHandled").isValid());

    store({{"Master Enable", true}});
    prefs->readFromDisk();
    EXPECT_TRUE(prefs->masterEnable);
}

} // namespace
