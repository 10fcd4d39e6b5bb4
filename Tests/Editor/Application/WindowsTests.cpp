#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Inspector/InfoController.h"
#include "Editor/Shared/Commands.h"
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

struct WindowKeys : testing::Test {
    WindowKeys()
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

    InfoController &inspector() const
    {
        const auto docks = window->findChildren<QDockWidget *>();
        return static_cast<InfoController &>(
            **std::ranges::find_if(docks, [](auto *each) { return dynamic_cast<InfoController *>(each); }));
    }

    EditorDelegate delegate;
    EditorController *window;
};

} // namespace

TEST_F(WindowKeys, LeadIntoTheInspectorAndOutOfIt)
{
    const QWidget *before = QApplication::focusWidget();
    QTest::keyClick(window, 'I', Qt::ControlModifier);
    EXPECT_TRUE(inspector().isAncestorOf(QApplication::focusWidget()));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    EXPECT_EQ(QApplication::focusWidget(), before);
}

TEST_F(WindowKeys, WorkInHelpAndProfileTooAndCloseThem)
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

/// The field goes with the page that it belonged to.
TEST_F(WindowKeys, AreForTheNewPageThatIsMadeWhileANameIsTyped)
{
    auto &name = named<QLineEdit>(inspector(), "Name");
    name.setFocus();
    const size_t count = RootGroup::defaultRootGroup()->children().size();
    QTest::keyClick(&name, Qt::Key_N, Qt::ControlModifier);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count + 1);
    testMachine().settle();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete);
    EXPECT_EQ(RootGroup::defaultRootGroup()->children().size(), count);
}

TEST_F(WindowKeys, TheToolButtonsWorkWhereverTheKeyboardIs)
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

TEST_F(WindowKeys, MayBeInTheOutlineWhenThePictureOfThePageIsCopied)
{
    QApplication::clipboard()->clear();
    EXPECT_TRUE(Commands::perform(Command::CopyPagePicture, nullptr));
    EXPECT_FALSE(QApplication::clipboard()->image().isNull());
    ASSERT_TRUE(Commands::perform(Command::NewGroup, nullptr));
    testMachine().settle();
    EXPECT_FALSE(Commands::state(Command::CopyPagePicture, nullptr).enabled);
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
