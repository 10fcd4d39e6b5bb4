#include "Basics/ProductFolder.h"
#include "Support/FullDisk.h"
#include "Support/Programming.h"

#include "Basics/CorvanePrefs.h"
#include "Platform/Bundle.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/PropertyLists/Values.h"
#include "Programming/Tree/ProgrammingDocument.h"

#include <QDir>
#include <QFile>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

class ProgrammingDocumentTest : public testing::Test
{
protected:
    ProgrammingDocumentTest()
    {
        makeApplicationSupportFolder(); // makes the folder
        for (const QString &name : QDir(folder).entryList(QDir::Files))
            QFile::remove(folder + name);
    }

    void write(const QString &name, const QByteArray &content) const
    {
        QFile file(folder + name);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }
    QByteArray content(const QString &name) const
    {
        QFile file(folder + name);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    const QString folder = applicationSupportFolder() + "/";
    const QString release = "Programming.plist";
    const QString beta = "Programming (Beta).plist";
};

TEST_F(ProgrammingDocumentTest, LosesNothingWhenTheDiskIsFull)
{
    const QVariantList old{QVariantMap{{"Type", "Page"}, {"Title", "old"}}};
    ASSERT_TRUE(writePropertyListFile(folder + release, old));
    ASSERT_TRUE(writePropertyListFile(folder + beta, old));
    const QByteArray before = content(release);
    CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    prefs.betaProgrammingVersion = "4.5.0b3";
    prefs.needsToWrite = false;

    LogCapture log;
    {
        const FullDisk fullDisk;
        EXPECT_FALSE(RootGroup::defaultRootGroup()->writeToFile());
    }
    EXPECT_TRUE(log.messages().value(0).startsWith("localError != ((void *)0) true"))
        << qPrintable(log.messages().join("\n"));
    EXPECT_EQ(content(release), before);
    EXPECT_EQ(content(beta), before);
    EXPECT_EQ(QDir(folder).entryList(QDir::Files | QDir::Hidden).size(), 2);
    EXPECT_EQ(prefs.betaProgrammingVersion, "4.5.0b3");
    EXPECT_FALSE(prefs.needsToWrite);

    EXPECT_TRUE(RootGroup::defaultRootGroup()->writeToFile());
    EXPECT_FALSE(QFile::exists(folder + beta));
    EXPECT_TRUE(prefs.betaProgrammingVersion.isEmpty());
    EXPECT_TRUE(prefs.needsToWrite);
    EXPECT_FALSE(std::make_shared<RootGroup>()->writeToFile()) << "only the user's programming is written";
}

TEST_F(ProgrammingDocumentTest, KeepsDamagedFilesAside)
{
    for (const QByteArray &damaged :
         {QByteArray("bplist00 no longer"), QByteArray("<plist><dict/></plist>"), QByteArray()}) {
        write(release, damaged);
        LogCapture log;
        ProgrammingDocument::read();
        EXPECT_FALSE(QFile::exists(folder + release));
        ASSERT_FALSE(log.messages().isEmpty());
        EXPECT_TRUE(log.messages()[0].contains("It was renamed to"));
        ASSERT_TRUE(RootGroup::defaultRootGroup()->writeToFile());
        int kept = 0;
        for (const QString &name : QDir(folder).entryList(QDir::Files))
            kept += name != release && content(name) == damaged;
        EXPECT_EQ(kept, 1);
    }
}

TEST_F(ProgrammingDocumentTest, TakesOverWhatOlderVersionsKeptInTheSettings)
{
    PreferenceDomain settings("com.halvex.Gantrix4");
    settings.setValue("RootGroup", QVariantList{QVariantMap{{"Type", "Page"}, {"Title", "Old"}}});
    ASSERT_TRUE(settings.synchronize());
    const auto root = RootGroup::defaultRootGroup();
    root->rebuild();
    ASSERT_EQ(root->children().size(), 1u);
    EXPECT_TRUE(root->isEnabled());
    const QVariantList written = readPropertyListFile(folder + release).value.toList();
    ASSERT_EQ(written.size(), 2);
    EXPECT_EQ(written[0].toMap(), (QVariantMap{{"Type", "SharedValueType"}}));
    EXPECT_EQ(written[1].toMap().value("Title"), "Old");

    Bundle::setVersion("4.6.0b2");
    ASSERT_TRUE(root->writeToFile());
    EXPECT_TRUE(QFile::exists(folder + beta) && QFile::exists(folder + release));
    EXPECT_EQ(CorvanePrefs::sharedPrefs().betaProgrammingVersion, "4.6.0b2");
}

TEST_F(ProgrammingDocumentTest, ChoosesTheNewerFile)
{
    const auto document = [](const char *title) { return QVariantList{QVariantMap{{"Title", title}}}; };
    const struct {
        const char *previousVersion, *betaVersion; ///< this build is 4.5.0
        const char *read;
    } cases[] = {{"", "", "beta"},           {"4.4.0", "", "release"},   {"4.6.0", "4.5.0", "release"},
                 {"4.5.0", "4.5.0", "beta"}, {"4.4.0", "4.5.0", "beta"}, {"4.5.0", "4.5.0b2", "beta"}};
    ASSERT_TRUE(writePropertyListFile(folder + beta, document("beta")));
    EXPECT_EQ(ProgrammingDocument::read().dictionaries, document("beta"));
    ASSERT_TRUE(writePropertyListFile(folder + release, document("release")));
    CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    for (const auto &each : cases) {
        prefs.previousInstalledVersion = each.previousVersion;
        prefs.betaProgrammingVersion = each.betaVersion;
        EXPECT_EQ(ProgrammingDocument::read().dictionaries, document(each.read))
            << each.previousVersion << " " << each.betaVersion;
    }
}

/// Whether all that the one value holds is in the other too. A saved document may hold defaults beside what
/// it was read from.
void expectHolds(const QVariant &saved, const QVariant &read, const QString &place = {})
{
    if (isDictionary(read)) {
        const QVariantMap map = read.toMap();
        for (auto entry = map.begin(); entry != map.end(); ++entry)
            expectHolds(saved.toMap().value(entry.key()), *entry, place + "/" + entry.key());
    } else if (isArray(read)) {
        ASSERT_EQ(saved.toList().size(), read.toList().size()) << qPrintable(place);
        for (qsizetype i = 0; i < read.toList().size(); ++i)
            expectHolds(saved.toList()[i], read.toList()[i], QString("%1/%2").arg(place).arg(i));
    } else {
        EXPECT_TRUE(areEqual(saved, read)) << qPrintable(place) << " " << qPrintable(saved.toString());
    }
}

TEST_F(ProgrammingDocumentTest, ComesOutAsItWentIn)
{
    TestDocument names;
    const QVariantMap note{{"TextData", QByteArray(R"({\rtf1\strike why})")},
                           {"BackgroundColorData", QByteArray("of another system")},
                           {"Visible", true},
                           {"UseCustomBackgroundColor", true},
                           {"DrawLeader", false}};
    const QVariantMap page =
        names.page({{"and", "AND", {{"Input Count", 3}, {"Note", note}}},
                    {"button", "Button", {{"UpdateOnModifierChange", false}}},
                    {"note", "MIDINote", {{"UpdateOnModifierChange", false}}},
                    {"modifier",
                     "Modifier",
                     {{"Name", "Shift"},
                      {"Active When True", QVariantList{names.identifier("button")}},
                      {"Active When False", QVariantList{names.identifier("note")}}}},
                    {"radio", "BooleanGroup", {{"Identifiers", QVariantList{quint64(512)}}}},
                    {"sum", "IntegerSum", {{"Input Count", 2}}},
                    {"axis", "Axis", {{"Enabled", 0}}},
                    {"keys", "Keyboard Keys", {{"TriggerElements", QVariantList{names.identifier("text")}}}},
                    {"text", "Keyboard String"}},
                   {"button>and:2", "and>modifier", "and>radio", "axis>sum:1", "button>keys", "keys>text"},
                   {{"Identifier", "2560"}, {"Enabled", 1}, {"Title", ""}, {"ResetBeforeEnable", true}});
    const QVariantMap requirement{{"Path", "/Applications/Editor.app"}, {"Layer", 1}};
    const QVariantList read{
        QVariantMap{
            {"Type", "SharedValueType"},
            {"ValueDefinitions", QVariantList{QVariantMap{{"Identifier", quint64(512)}, {"Name", "Seat"}}}}},
        TestDocument::group(
            {page, TestDocument::group({}, {{"Title", "Inner"}, {"Enabled", 0}})},
            {{"Identifier", "5120"},
             {"Title", "Outer"},
             {"ActivateOnlyOne", true},
             {"ProcessInfo", QVariantMap{{"Mode", 1}, {"Processes", QVariantList{requirement}}}},
             {"ProcessInfoEnabled", false}}),
        QVariantMap{{"Type", "VirtualJoystick"}, {"Identifier", "7680"}, {"Title", "Stick"}, {"Axes", 6}}};
    ASSERT_TRUE(writePropertyListFile(folder + release, read));

    const auto root = RootGroup::defaultRootGroup();
    root->rebuild();
    ASSERT_TRUE(root->writeToFile());
    expectHolds(readPropertyListFile(folder + release).value, read);
}

TEST_F(ProgrammingDocumentTest, LoadsAPastedNameAsTheEditorShowedIt)
{
    ASSERT_TRUE(writePropertyListFile(folder + release, QVariantList{TestDocument().page({})}));
    const auto root = RootGroup::defaultRootGroup();
    root->rebuild();
    const auto last = [&] { return std::static_pointer_cast<ElementPage>(root->children().back()); };
    const auto page = last();
    page->doChange("Title", QString(20'000, 'x'));
    ASSERT_TRUE(root->writeToFile());
    root->rebuild(); // which adds the stored pages to those that are there
    ASSERT_NE(last(), page);
    EXPECT_TRUE(last()->title() == page->title());
}

} // namespace
