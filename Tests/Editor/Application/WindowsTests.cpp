#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Inspector/InfoController.h"
#include "Editor/Palette/PaletteWindowController.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/FirstPlaces.h"
#include "Editor/Transfer/ExportFile.h"
#include "Platform/Folders.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QApplication>
#include <QClipboard>
#include <QDialog>
#include <QDir>
#include <QLineEdit>
#include <QTest>
#include <QToolButton>
#include <QWindow>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

struct ToolWindowKeys : testing::Test {
    ToolWindowKeys()
    {
        testMachine().settle();
        window = EditorController::sharedController();
        window->activateWindow();
        EXPECT_TRUE(becomesActive(*window));
    }

    static bool becomesActive(const QWidget &widget)
    {
        const auto isActive = [&] {
            testMachine().advance(0.1);
            return QApplication::activeWindow() == &widget;
        };
        return QTest::qWaitFor(isActive, 20'000);
    }

    template <class Tool>
    Tool &tool() const
    {
        const auto children = window->findChildren<QWidget *>();
        return static_cast<Tool &>(
            **std::ranges::find_if(children, [](QWidget *each) { return dynamic_cast<Tool *>(each); }));
    }

    /// Above a window that the user works in. It has the keyboard.
    static std::unique_ptr<QDialog> openDialogOf(QWidget &owner)
    {
        owner.activateWindow();
        EXPECT_TRUE(becomesActive(owner));
        auto dialog = std::make_unique<QDialog>(&owner);
        dialog->open();
        dialog->activateWindow();
        EXPECT_TRUE(becomesActive(*dialog));
        return dialog;
    }

    EditorDelegate delegate;
    EditorController *window;
};

} // namespace

TEST_F(ToolWindowKeys, LeadIntoTheInspectorAndOutOfIt)
{
    QTest::keyClick(window, 'I', Qt::ControlModifier);
    ASSERT_TRUE(becomesActive(tool<InfoController>()));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    EXPECT_TRUE(becomesActive(*window));
}

TEST_F(ToolWindowKeys, ComeBackFromADialogThoughTheWindowManagerPassesOverToolWindows)
{
    auto &inspector = tool<InfoController>();
    const auto dialog = openDialogOf(inspector);
    window->activateWindow(); // which takes no key now
    EXPECT_TRUE(becomesActive(*dialog));
    dialog->reject();
    window->activateWindow();
    EXPECT_TRUE(becomesActive(inspector));
}

TEST_F(ToolWindowKeys, ReachTheInspectorWhileTheKeyboardIsStillOnItsWayBack)
{
    auto &inspector = tool<InfoController>();
    const auto dialog = openDialogOf(inspector);
    dialog->reject();
    window->activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == window; }));
    const size_t count = RootGroup::defaultRootGroup()->children().size();
    QTest::keyClick(window->windowHandle(), Qt::Key_Delete);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count);
    EXPECT_TRUE(becomesActive(inspector));
    window->activateWindow();
    ASSERT_TRUE(becomesActive(*window));
    QTest::keyClick(window->windowHandle(), Qt::Key_Delete);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count - 1);
}

TEST_F(ToolWindowKeys, WorkInHelpAndProfileTooAndCloseThem)
{
    for (const auto &[command, title] :
         {std::pair(Command::HelpBook, "Gantrix Help"), {Command::ShowProfile, "Gantrix Profile"}})
        for (const QKeySequence &key : {QKeySequence(QKeySequence::Close), QKeySequence(Qt::Key_Escape)}) {
            SCOPED_TRACE(title);
            const size_t count = RootGroup::defaultRootGroup()->children().size();
            window->activateWindow();
            ASSERT_TRUE(becomesActive(*window));
            ASSERT_TRUE(Commands::perform(command, window));
            ASSERT_TRUE(
                QTest::qWaitFor([&] { return QApplication::activeWindow()->windowTitle() == title; }));
            const QPointer<QWidget> shown = QApplication::activeWindow();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_N, Qt::ControlModifier);
            EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count + 1);
            QTest::keySequence(QApplication::focusWidget(), key);
            EXPECT_FALSE(shown && shown->isVisible());
        }
}

/// Sway sets only those side by side with the main window that it doesn't take for tool windows.
TEST_F(ToolWindowKeys, AreThoseOfTheMenusAlsoUnderSway)
{
    qputenv("SWAYSOCK", "there");
    ASSERT_TRUE(Commands::perform(Command::NewInspector, window));
    qunsetenv("SWAYSOCK");
    const auto isInFront = [] {
        const QWidget *active = QApplication::activeWindow();
        return dynamic_cast<const InfoController *>(active) && active->windowHandle()->type() == Qt::Window;
    };
    ASSERT_TRUE(QTest::qWaitFor(isInFront));
    const size_t count = RootGroup::defaultRootGroup()->children().size();
    QTest::keyClick(QApplication::activeWindow(), Qt::Key_N, Qt::ControlModifier);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count + 1);
}

/// The field goes with the page that it belonged to.
TEST_F(ToolWindowKeys, AreForTheNewPageThatIsMadeWhileANameIsTyped)
{
    auto &inspector = tool<InfoController>();
    inspector.activateWindow();
    ASSERT_TRUE(becomesActive(inspector));
    auto &name = named<QLineEdit>(inspector, "Name");
    name.setFocus();
    const size_t count = RootGroup::defaultRootGroup()->children().size();
    QTest::keyClick(&name, Qt::Key_N, Qt::ControlModifier);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count + 1);
    ASSERT_TRUE(becomesActive(*window));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count);
}

TEST_F(ToolWindowKeys, TheToolButtonsWorkWhereverTheKeyboardIs)
{
    // As between a dialog's end and the return of the keyboard, nothing leads from it to the main window.
    QWidget elsewhere;
    elsewhere.show();
    elsewhere.setFocus();
    elsewhere.activateWindow();
    ASSERT_TRUE(becomesActive(elsewhere));
    Commands::statesChanged();
    testMachine().settle();
    QApplication::processEvents();
    EXPECT_TRUE(named<QToolButton>(*window, "Keystrokes Palette").isEnabled());
}

TEST_F(ToolWindowKeys, ThatThePaletteDoesNotUseGoToTheMainWindow)
{
    const size_t count = RootGroup::defaultRootGroup()->children().size();
    auto &palette = tool<PaletteWindowController>();
    palette.activateWindow();
    ASSERT_TRUE(becomesActive(palette));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count - 1);
}

TEST_F(ToolWindowKeys, MayBeInTheOutlineWhenThePictureOfThePageIsCopied)
{
    QApplication::clipboard()->clear();
    EXPECT_TRUE(Commands::perform(Command::CopyPagePicture, nullptr));
    EXPECT_FALSE(QApplication::clipboard()->image().isNull());
    ASSERT_TRUE(Commands::perform(Command::NewGroup, nullptr));
    testMachine().settle();
    EXPECT_FALSE(Commands::state(Command::CopyPagePicture, nullptr).enabled);
}

TEST(FirstPlaces, AreOnTheScreenAndApart)
{
    for (const QSize size :
         {QSize(960, 540), {1024, 768}, {1097, 617}, {1232, 720}, {1280, 720}, {1600, 900}, {2560, 1440}}) {
        const QRect room({50, 30}, size);
        const auto framed = [](const QRect &place) { return place.adjusted(0, 0, 2, 30); };
        const QRect main = framed(FirstPlaces::mainWindow(room));
        const QRect inspector = framed(FirstPlaces::inspector(room, main));
        const QRect palette = framed(FirstPlaces::palette(room, main));
        EXPECT_TRUE(room.contains(main | inspector | palette)) << size.width();
        EXPECT_FALSE(inspector.intersects(palette) || main.intersects(inspector | palette)) << size.width();
        constexpr int footOfCapture = 380;
        EXPECT_TRUE(size.height() < 600 || inspector.height() - 30 > footOfCapture) << size.width();
    }
}

TEST(ExportFolder, IsTheLastOneAndNeverTheWorkingFolder)
{
    EXPECT_TRUE(QDir::isAbsolutePath(ExportFile::usualFolder()));
    const QString folder = Folders::home() + "/Pads";
    QDir().mkpath(folder);
    ExportFile::rememberFolderOf(folder + "/Mine.gantx");
    EXPECT_EQ(ExportFile::usualFolder(), folder);
    QDir().rmdir(folder);
    EXPECT_NE(ExportFile::usualFolder(), folder);
}
