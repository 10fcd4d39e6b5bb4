#include "Basics/CorvanePrefs.h"
#include "Basics/CorvaneUndoManager.h"
#include "Basics/ProductFolder.h"
#include "Basics/StartupStep.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Application/AboutWindow.h"
#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/Docks.h"
#include "Editor/Shared/EditorResources.h"
#include "Engine/GantrixHelper.h"
#include "Kit/VXStatusBar.h"
#include "Peribus/HIDAttributes.h"
#include "Platform/Bundle.h"
#include "Platform/Folders.h"
#include "Platform/HID/PadModels.h"
#include "Platform/Preferences.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Programming/Tree/ProgrammingDocument.h"
#include "Programming/Tree/RootGroup.h"
#include "Support/HIDModels.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QDir>
#include <QLineEdit>
#include <QMenuBar>
#include <QMessageBox>
#include <QStatusBar>
#include <QTest>

#include <gtest/gtest.h>

#include <set>

using namespace Platform;

namespace
{

template <class Widget>
Widget *shownWindow()
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (auto *found = dynamic_cast<Widget *>(window); found && found->isVisible())
            return found;
    }
    return nullptr;
}

void activate(QWidget *window)
{
    window->activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([=] { return QApplication::activeWindow() == window; }, 20'000));
}

/// Their window titles, which tell what they show.
QStringList openDocks(const QWidget &mainWindow)
{
    QStringList titles;
    for (const auto *dock : mainWindow.findChildren<QDockWidget *>())
        if (dock->isVisible() && !dock->windowTitle().isEmpty())
            titles << dock->windowTitle();
    titles.sort();
    return titles;
}

bool isDirty() { return CorvaneUndoManager::currentUndoManager()->dirty(); }

bool isSaved() { return ProgrammingDocument::read().source == ProgrammingDocument::Document; }

class Editor : public testing::Test
{
protected:
    void SetUp() override
    {
        testMachine().settle();
        window = EditorController::sharedController();
        ASSERT_TRUE(window);
        activate(window);
    }

    void edit()
    {
        RootGroup::defaultRootGroup()->children().front()->doDisable();
        testMachine().settle();
        QApplication::sendPostedEvents();
    }

    /// Whether the main loop was asked to stop since the last call.
    bool quits()
    {
        bool goesOn = false;
        Timer timer;
        timer.startOnce(now() + 0.001, [&] {
            goesOn = true;
            testMachine().mainLoop().stop();
        });
        testMachine().mainLoop().run();
        return !goesOn;
    }

    void answer(QMessageBox::StandardButton button)
    {
        auto *alert = shownWindow<QMessageBox>();
        ASSERT_TRUE(alert);
        alert->button(button)->click();
    }

    VXStatusBarItem &status(qint64 tag)
    {
        QApplication::sendPostedEvents();
        for (QObject *child : window->statusBar()->children())
            if (const auto *bar = dynamic_cast<VXStatusBar *>(child))
                return *bar->itemWithTag(tag);
        throw std::runtime_error("no status bar");
    }

    const QString helperProgram = Folders::home() + "/GantrixHelper";
    EditorDelegate delegate{helperProgram};
    EditorController *window = nullptr;
};

} // namespace

TEST_F(Editor, ClosingAsksOnceAboutChanges)
{
    window->close();
    EXPECT_TRUE(quits());

    edit();
    EXPECT_TRUE(window->isWindowModified());
    window->close();
    window->close();
    answer(QMessageBox::Cancel);
    EXPECT_FALSE(shownWindow<QMessageBox>());
    EXPECT_TRUE(!quits() && window->isVisible() && isDirty());

    window->close();
    answer(QMessageBox::Discard);
    EXPECT_TRUE(quits() && !isSaved());

    window->close();
    answer(QMessageBox::Save);
    EXPECT_TRUE(quits() && isSaved());
    QApplication::sendPostedEvents();
    EXPECT_FALSE(window->isWindowModified());
}

TEST_F(Editor, SaveIsThereForEditsThatUndoDoesNotKnowOf)
{
    Commands::perform(Command::NewVirtualJoystick, &named(*window, "Category"));
    testMachine().settle();
    ASSERT_TRUE(Commands::perform(Command::Save, window));
    EXPECT_FALSE(Commands::state(Command::Save, window).enabled);

    named<QAbstractButton>(*window, "Slider").click();
    EXPECT_TRUE(Commands::perform(Command::Save, window));
    EXPECT_FALSE(Commands::state(Command::Save, window).enabled);

    settle();
    QLineEdit *name = nullptr; // in the inspector
    for (const auto *dock : window->findChildren<QDockWidget *>())
        name = name ? name : findNamed<QLineEdit>(*dock, "Name");
    ASSERT_TRUE(name);
    QTest::keyClicks(name, "2");
    EXPECT_TRUE(Commands::perform(Command::Save, window)) << "of a name that is taken when it is done";
    EXPECT_TRUE(RootGroup::defaultRootGroup()->children().back()->title().startsWith('2'));
    EXPECT_FALSE(Commands::state(Command::Save, window).enabled);

    KnownDevicesController::sharedController().invalidate();
    EXPECT_TRUE(Commands::perform(Command::Save, window));
}

TEST_F(Editor, AFailedSaveKeepsChangesAndWindowAndTellsWhy)
{
    const QString path = applicationSupportFolder() + "/Programming.plist";
    edit();
    QDir().mkpath(path + "/in the way");
    window->close();
    answer(QMessageBox::Save);
    EXPECT_TRUE(!quits() && isDirty());
    ASSERT_TRUE(shownWindow<QMessageBox>());
    EXPECT_TRUE(shownWindow<QMessageBox>()->informativeText().contains(path));
}

TEST_F(Editor, AnUnfinishedEditIsTakenInBeforeQuitting)
{
    auto *field = new QLineEdit(window);
    QObject::connect(field, &QLineEdit::editingFinished, [this] { edit(); });
    field->show();
    field->setFocus();
    QTest::keyClicks(field, "name");
    window->close();
    EXPECT_TRUE(!quits() && shownWindow<QMessageBox>());
}

TEST_F(Editor, ShortcutsFollowTheStateOfCommandsAlsoFromToolWindows)
{
    QMenu *file = window->menuBar()->actions().first()->menu();
    file->popup({});
    const auto actions = file->actions();
    EXPECT_FALSE((*std::ranges::find(actions, "Save", &QAction::iconText))->isEnabled());
    file->close();

    edit();
    auto *tool = new QWidget(window, Qt::Tool);
    tool->show();
    activate(tool);
    QTest::keyClick(tool, 'Z', Qt::ControlModifier);
    EXPECT_FALSE(isDirty());
    QTest::keyClick(tool, 'Z', Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_TRUE(isDirty());
    QTest::keyClick(tool, 'S', Qt::ControlModifier);
    EXPECT_TRUE(isSaved() && !isDirty());
}

TEST_F(Editor, CommandsAreSoughtFromTheFocusUpwards)
{
    QString done;
    auto *outer = new QWidget(window), *inner = new QWidget(outer);
    const auto offer = [&](QWidget *widget, Command command, const char *what) {
        Commands::offer(widget, {{command, [&done, what] { done += what; }}});
    };
    offer(outer, Command::Copy, "outer copy,");
    offer(outer, Command::Delete, "outer delete,");
    offer(inner, Command::Copy, "inner copy,");
    auto *field = new QLineEdit("text", inner);
    outer->show();
    inner->setFocus();
    Commands::perform(Command::Copy, nullptr);
    Commands::perform(Command::Copy, outer);

    auto *tool = new QWidget(window, Qt::Tool);
    tool->show();
    activate(tool);
    Commands::perform(Command::Delete, nullptr);
    EXPECT_EQ(done, "inner copy,outer copy,outer delete,");

    activate(window);
    field->setFocus();
    EXPECT_FALSE(Commands::perform(Command::Delete, nullptr));
    Commands::perform(Command::SelectAll, nullptr);
    Commands::perform(Command::Cut, nullptr);
    EXPECT_EQ(field->text(), "");

    status(1000).setFocus();
    for (const Command command : {Command::NewPage, Command::NewGroup, Command::Export})
        EXPECT_TRUE(Commands::state(command, nullptr).enabled);
}

TEST_F(Editor, TheTabKeyComesToTheStatusBarLast)
{
    auto &category = named<QWidget>(*window, "Category");
    category.setFocus();
    QTest::keyClick(&category, Qt::Key_Backtab);
    EXPECT_TRUE(dynamic_cast<VXStatusBarItem *>(window->focusWidget()));
}

TEST_F(Editor, TimersRestWhileAMenuIsOpen)
{
    bool fired = false;
    Timer timer;
    timer.startOnce(now() + 1, [&] { fired = true; });
    {
        QMenu menu;
        menu.addAction("Item");
        menu.popup({});
        testMachine().advance(2);
        EXPECT_FALSE(fired);
    }
    testMachine().settle();
    EXPECT_TRUE(fired);
}

TEST_F(Editor, TheEngineRunsOnWhileThePreferencesAreOpen)
{
    ASSERT_TRUE(Commands::perform(Command::ShowPreferences, window));
    ASSERT_TRUE(QApplication::activeModalWidget());
    bool fired = false;
    Timer timer;
    timer.startOnce(now() + 1, [&] { fired = true; });
    testMachine().advance(2);
    EXPECT_TRUE(fired);
}

TEST_F(Editor, TheMasterSwitchIsShownStoredAndOutlastsSleep)
{
    const auto root = RootGroup::defaultRootGroup();
    SimulatedSession &session = testMachine().session();
    session.setAsleep(true);
    session.setActive(false);
    session.setAsleep(false);
    EXPECT_FALSE(root->isEnabled());
    session.setActive(true);
    EXPECT_TRUE(root->isEnabled());
    EXPECT_EQ(status(1000).text(), "Master Enable: ON");

    testMachine().otherPrograms().scriptSeconds = 1;
    testMachine().scripts().run({"#!/bin/sh"}, [](const auto &) { ADD_FAILURE() << "it was to end"; });
    status(1000).click();
    testMachine().advance(2);
    std::make_shared<RootGroup>()->enable();
    session.setAsleep(true);
    session.setAsleep(false);
    CorvanePrefs::sharedPrefs().readFromDisk();
    EXPECT_FALSE(root->isEnabled() || CorvanePrefs::sharedPrefs().masterEnable || isDirty());
    EXPECT_EQ(status(1000).text(), "Master Enable: OFF");
    EXPECT_EQ(status(1000).status(), VXStatusBarItem::Red);
    status(1000).click();
    EXPECT_TRUE(root->isEnabled());
}

TEST_F(Editor, TheStatusBarFollowsTheHelper)
{
    SimulatedApplications &applications = testMachine().applications();
    status(1001).click(); // there is no such program
    EXPECT_EQ(status(1001).status(), VXStatusBarItem::Red);
    const Application helper =
        applications.launch("/bin/GantrixHelper", {.bundleIdentifier = helperIdentifier});
    EXPECT_EQ(status(1001).text(), "Helper: Running");
    status(1001).click();
    applications.quit(applications.launch("/bin/other"));
    EXPECT_EQ(status(1001).status(), VXStatusBarItem::Yellow);
    testMachine().advance(10);
    EXPECT_EQ(status(1001).status(), VXStatusBarItem::Green) << "it did not do as it was told";
    applications.quit(helper);
    EXPECT_EQ(status(1001).text(), "Helper: Not Running");

    ASSERT_TRUE(QFile::copy("/bin/false", helperProgram));
    status(1001).click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return status(1001).status() == VXStatusBarItem::Red; }));
    EXPECT_EQ(status(1001).status(), VXStatusBarItem::Red);
}

TEST_F(Editor, TheAboutWindowGoesByKeysAndWhenItIsLeft)
{
    const std::function<void(QWidget *)> ways[] = {
        [](QWidget *about) { QTest::keyClick(about, Qt::Key_Escape); },
        [](QWidget *about) { QTest::keySequence(about, QKeySequence::Close); },
        [&](QWidget *) { activate(window); }};
    for (const auto &leave : ways) {
        Commands::perform(Command::About, nullptr);
        auto *about = shownWindow<GXAboutWindow>();
        ASSERT_TRUE(about);
        activate(about);
        leave(about);
        EXPECT_FALSE(about->isVisible());
        activate(window);
    }
}

TEST_F(Editor, TheSessionsEndLeavesTheDocksOpen)
{
    QEvent end(QEvent::Quit);
    QApplication::sendEvent(qApp, &end);
    EXPECT_TRUE(quits());
    EXPECT_EQ(openDocks(*window), (QStringList{"Properties", "Sources"}));
}

TEST(EditorStart, AHelperThatNeverAnswersHoldsItUpForTenSecondsBehindTheSplash)
{
    testMachine().applications().launch("/bin/GantrixHelper", {.bundleIdentifier = helperIdentifier});
    const EditorDelegate delegate;
    testMachine().advance(0.4);
    EXPECT_FALSE(shownWindow<SplashWindow>());
    testMachine().advance(9.5);
    EXPECT_TRUE(shownWindow<SplashWindow>() && !shownWindow<EditorController>());
    testMachine().advance(0.2);
    EXPECT_TRUE(!shownWindow<SplashWindow>() && shownWindow<EditorController>());
}

TEST(EditorStart, ASlowOneShowsNoSplashOverTheOpenWindow)
{
    bool isCovered = false;
    Observations observations;
    observations.observe(EditorDelegateStartupStep, [&](const Notification &) {
        if (!shownWindow<EditorController>())
            return;
        testMachine().advance(1);
        isCovered |= bool(shownWindow<SplashWindow>());
    });
    const EditorDelegate delegate;
    testMachine().settle();
    EXPECT_FALSE(isCovered);
}

TEST(EditorResources, PicturesAreChosenByProductThenByKind)
{
    const auto image = [](const char *name) { return QVariantMap{{"Image", name}}; };
    const EditorResources resources(
        {{"Default", QVariantMap()},
         {"HIDDeviceManufacturer", QVariantMap{{"1133:5095:1:6", image("product")}}},
         {"HIDDeviceUsagePage", QVariantMap{{"1:6", image("kind")}}}});
    const std::tuple<quint32, quint32, quint32, const char *> cases[] = {
        {5095, 1, 6, "product"}, {5096, 1, 6, "kind"},         {5095, 1, 2, "GenericDevice"},
        {5095, 0, 0, "product"}, {509, 0, 0, "GenericDevice"},
    };
    for (const auto &[product, page, usage, name] : cases) {
        HIDDeviceFields fields;
        fields.vendorID = 1133;
        fields.productID = product;
        fields.usagePage = page;
        fields.usage = usage;
        const HIDDeviceAttributes device(fields);
        EXPECT_EQ(resources.imageNameForDevice(&device), name) << product;
    }
}

TEST(EditorResources, PadsHaveThePictureOfTheirShape)
{
    const std::pair<quint32, const char *> shapes[] = {
        {0x37, "Pad/JogWheel"}, {0x35, "Pad/Joystick"}, {0x36, "Pad/TBar"}};
    const auto pictureOf = [](quint32 product) {
        HIDDeviceFields fields;
        fields.vendorID = vendorOfPads;
        fields.productID = product;
        fields.usagePage = 0x0C;
        fields.usage = 1;
        const HIDDeviceAttributes device(fields);
        return EditorResources::sharedResources().imageNameForDevice(&device);
    };
    for (const quint32 product : productsOfPads()) {
        const QString picture = pictureOf(product);
        EXPECT_FALSE(Bundle::resource("Icons/" + picture + ".svg").isEmpty()) << qPrintable(picture);
        for (const quint8 length : {32, 36}) {
            const QByteArray bytes = HIDModels::truePad(quint16(product), length).descriptor;
            const HIDDescriptor pad =
                trueDescriptor(vendorOfPads, product,
                               {reinterpret_cast<const quint8 *>(bytes.data()), size_t(bytes.size())});
            const auto shape = std::ranges::find_if(shapes, [&](const auto &each) {
                return std::ranges::any_of(pad.elements, [&](const HIDElementInfo &control) {
                    return control.usagePage == 1 && control.usage == each.first;
                });
            });
            if (shape != std::end(shapes)) {
                EXPECT_EQ(picture, shape->second) << product;
            }
        }
    }
    EXPECT_EQ(pictureOf(1029), "GenericDevice");
    EXPECT_EQ(pictureOf(1127), "Pad/Strip");
}

TEST(EditorResources, IconsAreMadeOnceInTheScreensPixels)
{
    EditorResources &resources = EditorResources::sharedResources();
    const QPixmap glowing = resources.hiliteIconForDevice(nullptr, 2);
    EXPECT_EQ(glowing.size(), QSize(96, 96));
    EXPECT_EQ(glowing.cacheKey(), resources.hiliteIconForDevice(nullptr, 2).cacheKey());
    EXPECT_NE(glowing.toImage(), resources.normalIconForDevice(nullptr, 2).toImage());
}
