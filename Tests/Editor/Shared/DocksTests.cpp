#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Inspector/InfoController.h"
#include "Editor/Palette/PaletteWindowController.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Platform/Preferences.h"
#include "Programming/Tree/RootGroup.h"
#include "Support/Programming.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QScrollBar>
#include <QTabBar>
#include <QTest>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// A whole editor, which can be started anew.
struct Docks : testing::Test {
    Docks() { start(); }

    void start()
    {
        delegate.reset();
        delegate.emplace();
        settle();
        window = EditorController::sharedController();
        window->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(window));
    }

    template <class Kind>
    std::vector<Kind *> open() const
    {
        std::vector<Kind *> docks;
        for (QObject *each : window->children())
            if (auto *dock = dynamic_cast<Kind *>(each); dock && !dock->isHidden())
                docks.push_back(dock);
        return docks;
    }

    void perform(Command command) const
    {
        EXPECT_TRUE(Commands::perform(command, nullptr));
        settle();
    }

    std::optional<EditorDelegate> delegate;
    EditorController *window = nullptr;
};

QWidget *focus() { return QApplication::focusWidget(); }

bool isInSight(const QWidget &widget) { return !widget.visibleRegion().isEmpty(); }

size_t countOfItems() { return RootGroup::defaultRootGroup()->children().size(); }

} // namespace

TEST_F(Docks, AreWhereTheyWereWithWhatTheyShowed)
{
    perform(Command::NewInspector);
    perform(Command::ShowNote);
    perform(Command::ShowTimers);
    perform(Command::ShowKeyboardPanel);
    open<PaletteWindowController>().front()->setFloating(true);
    const auto look = [this] {
        QStringList docks;
        for (const Dock *each : open<Dock>())
            docks << QString("%1 %2 %3")
                         .arg(each->windowTitle())
                         .arg(each->isFloating())
                         .arg(window->dockWidgetArea(const_cast<Dock *>(each)));
        docks.sort();
        return docks.join(", ");
    };
    const QString before = look();
    EXPECT_TRUE(before.contains("Note 0") && before.contains("Properties 0") && before.contains("Timers 1") &&
                before.contains("Keystrokes Palette 0"))
        << before.toStdString();
    post(CorvaneWillResignActiveNotification);
    EXPECT_NE(look(), before) << "the one that was pulled off hides";
    start();
    EXPECT_EQ(look(), before);

    for (Dock *each : open<Dock>())
        each->close();
    start();
    EXPECT_EQ(look(), "");
    perform(Command::ShowProperties);
    EXPECT_TRUE(look().startsWith("Properties 0 2"));
}

TEST_F(Docks, StayOpenOrClosedOnAnotherScreen)
{
    perform(Command::NewInspector);
    perform(Command::NewPalette);
    perform(Command::ShowKeyboardPanel);
    open<InfoController>().front()->close();
    open<PaletteWindowController>().front()->close();
    const auto countOfOpen = [this] {
        return std::tuple(open<InfoController>().size(), open<PaletteWindowController>().size(),
                          open<Dock>().size());
    };
    EXPECT_EQ(countOfOpen(), std::tuple(1u, 1u, 3u));
    delegate.reset();
    const int screen = QGuiApplication::primaryScreen()->size().width();
    for (const char *key : {"EditorController_Docks %1", "EditorController_WindowFrame %1"})
        UserDefaults::setValue(QString(key).arg(screen), {});
    start();
    EXPECT_EQ(countOfOpen(), std::tuple(1u, 1u, 3u));
}

TEST_F(Docks, AddedOnAnotherScreenLeaveTheOutlineItsRoom)
{
    const QString key = QString("EditorController_Docks %1").arg(window->screen()->size().width());
    const auto heightOfOutline = [this] { return window->findChild<QDockWidget *>("Outline")->height(); };
    const int before = heightOfOutline();
    delegate.reset();
    const QVariant placesOnThisScreen = UserDefaults::value(key);
    start();
    perform(Command::NewPalette);
    delegate.reset();
    UserDefaults::setValue(key, placesOnThisScreen);
    start();
    EXPECT_EQ(heightOfOutline(), before);
}

/// GNOME does so with an X window.
TEST_F(Docks, TheirWindowStartsMaximizedAlsoWhereThatIsNotHeardBeforeItAppears)
{
    struct : QObject {
        bool eventFilter(QObject *watched, QEvent *event) override
        {
            if (event->type() == QEvent::WindowActivate && watched == EditorController::sharedController())
                std::exchange(window, static_cast<QWidget *>(watched)) ? void() : window->showNormal();
            return false;
        }
        QWidget *window = nullptr;
    } desktop;
    qApp->installEventFilter(&desktop);
    start();
    EXPECT_TRUE(desktop.window && window->isMaximized());
}

TEST_F(Docks, OnlyADoubleClickOnTheTitlePullsOffAndThePageKeepsItsWidth)
{
    window->showNormal();
    window->resize(1400, 800);
    InfoController &inspector = *open<InfoController>().front();
    window->splitDockWidget(&inspector, open<PaletteWindowController>().front(), Qt::Horizontal);
    settle();
    const int before = window->centralWidget()->width();
    const auto doubleClick = [&](const QPoint &place) {
        QTest::mouseDClick(window->windowHandle(), Qt::LeftButton, {}, inspector.mapTo(window, place));
        settle();
    };
    for (int round = 0; round < 3; ++round) {
        doubleClick(inspector.rect().center());
        EXPECT_FALSE(inspector.isFloating());
        doubleClick({30, 10});
        EXPECT_TRUE(inspector.isFloating());
        named<QAbstractButton>(inspector, "Put Back").click();
        settle();
        EXPECT_EQ(window->centralWidget()->width(), before);
    }
}

TEST_F(Docks, WhatIsPutBackIsInFront)
{
    InfoController &inspector = *open<InfoController>().front();
    window->tabifyDockWidget(&inspector, open<PaletteWindowController>().front());
    for (const char *name : {"Pull Off", "Put Back"}) {
        named<QAbstractButton>(inspector, name).click();
        settle();
    }
    EXPECT_TRUE(isInSight(inspector) && !inspector.isFloating());
}

TEST_F(Docks, ClosingEndsThePauseOfLiveEvents)
{
    PaletteWindowController &palette = *open<PaletteWindowController>().front();
    perform(Command::ShowLive);
    for (const Command opening : {Command::ShowLive, Command::NewPalette}) {
        named<QAbstractButton>(palette, "Pause").click();
        palette.close();
        perform(opening);
        EXPECT_TRUE(isInSight(palette) && findNamed(palette, "Pause"));
    }
}

TEST_F(Docks, GiveTheirRoomToThePageAndTakeItBackFromThere)
{
    window->showNormal();
    window->resize(1400, 800);
    const std::vector<Dock *> docks = open<Dock>();
    ASSERT_EQ(docks.size(), 2u);
    window->splitDockWidget(docks[0], docks[1], Qt::Horizontal);
    window->resizeDocks({docks[0], docks[1]}, {330, 270}, Qt::Horizontal);
    settle();
    const auto widths = [&] { return std::pair(docks[0]->width(), docks[1]->width()); };
    const auto before = widths();
    for (Dock *each : docks) {
        each->close();
        settle();
        each->reveal();
        settle();
        EXPECT_EQ(widths(), before) << each->accessibleName().toStdString();
    }
}

TEST_F(Docks, TakeOverWhatEarlierVersionsKeptButForTheFrames)
{
    const auto dividers = [this] {
        return open<PaletteWindowController>().front()->stateToRestore()["SourceSplitViewState"].toString();
    };
    const QString height = dividers().section(' ', -1);
    delegate.reset();
    const int screen = QGuiApplication::primaryScreen()->size().width();
    UserDefaults::setValue(QString("EditorController_Docks %1").arg(screen), {});
    UserDefaults::setValue(
        "EditorDelegate_InspectorWindowState",
        QVariantList{QVariantMap{{"PanelSelection", 2}}, QVariantMap{{"PanelSelection", 3}}});
    UserDefaults::setValue("EditorDelegate_PaletteWindowState",
                           QVariantList{QVariantMap{{"SourceSplitViewState", "90 250 " + height}}});
    start();
    ASSERT_EQ(open<InfoController>().size(), 2u);
    EXPECT_EQ(open<InfoController>()[0]->stateToRestore()["PanelSelection"], 2);
    EXPECT_EQ(dividers(), "90 250 " + height);
}

TEST_F(Docks, LeaveTheCaretWhereItBlinksUnlessSomethingIsChosen)
{
    perform(Command::NewPage);
    const InfoController &inspector = *open<InfoController>().front();
    auto &name = named<QLineEdit>(inspector, "Name");
    name.setFocus();
    const auto click = [](QWidget &widget, const QPoint &place = {}) {
        QTest::mouseClick(&widget, Qt::LeftButton, {}, place.isNull() ? widget.rect().center() : place);
        settle();
    };
    auto &palette = *open<PaletteWindowController>().front();
    click(*palette.titleBarWidget());
    click(*inspector.titleBarWidget());
    click(*named<QListWidget>(palette, "Controls").viewport());
    click(named<QWidget>(inspector, "Enabled"), {8, 10});
    click(*named<QAbstractScrollArea>(*window, "Page").verticalScrollBar());
    named<QAbstractButton>(palette, "Pull Off").click();
    EXPECT_EQ(focus(), &name);

    // The field goes with the page that it belonged to.
    QTest::keyClicks(&name, "a");
    const size_t count = countOfItems();
    QTest::keyClick(focus(), Qt::Key_Z, Qt::ControlModifier);
    settle();
    while (countOfItems() == count) {
        QTest::keyClick(focus(), Qt::Key_Z, Qt::ControlModifier);
        settle();
    }
    EXPECT_TRUE(inspector.isAncestorOf(focus()));
    QTest::keyClick(focus(), Qt::Key_Backspace);
    QTest::keyClick(focus(), Qt::Key_Delete);
    EXPECT_EQ(countOfItems(), count - 1);
}

TEST_F(Docks, EscapeLeadsFromAnInspectorToThePlaceBesideTheDocksAndTabIntoIt)
{
    QWidget *outline = focus();
    perform(Command::NewInspector);
    const std::vector<InfoController *> inspectors = open<InfoController>();
    ASSERT_EQ(inspectors.size(), 2u);
    window->splitDockWidget(inspectors[0], inspectors[1], Qt::Horizontal);
    settle();
    auto &panel = named<QComboBox>(*inspectors[0], "Panel");
    auto &name = named<QLineEdit>(*inspectors[0], "Name");
    auto &page = named<QAbstractScrollArea>(*window, "Page");
    const std::pair<const char *, std::function<void()>> ways[] = {
        {"from the other inspector",
         [&] {
             named<QLineEdit>(*inspectors[1], "Name").setFocus();
             name.setFocus();
         }},
        {"with a pop-up",
         [&] {
             name.setFocus();
             panel.showPopup();
             QTest::keyClick(panel.view(), Qt::Key_Escape);
         }},
        {"by a command and Tab",
         [&] {
             perform(Command::ShowProperties);
             QTest::keyClick(focus(), Qt::Key_Tab);
         }},
    };
    for (QWidget *place : {outline, static_cast<QWidget *>(&page)})
        for (const auto &[way, enter] : ways) {
            SCOPED_TRACE(way);
            place->setFocus();
            enter();
            EXPECT_TRUE(Dock::around(focus()));
            QTest::keyClick(focus(), Qt::Key_Escape);
            EXPECT_EQ(focus(), place);
        }
    name.setFocus();
    named<QAbstractButton>(*inspectors[0], "Pull Off").click();
    settle();
    QTest::keyClick(focus(), Qt::Key_Escape);
    settle(); // the main window comes to the front
    EXPECT_EQ(focus(), &page);

    name.setFocus();
    perform(Command::NewPage); // which replaces the page's view
    QTest::keyClick(focus(), Qt::Key_Escape);
    EXPECT_EQ(focus(), outline);
}

/// Who has typed a digit too many presses Escape, and then Backspace.
TEST_F(Docks, LeftByEscapeLetOnlyDeleteDelete)
{
    perform(Command::NewPage);
    const auto page = as<ElementCollection>(RootGroup::defaultRootGroup()->children().back());
    page->addChild(ActionElement::actionElementWithDictionary(
        ActionElement::defaultDictionary(static_cast<const ElementClass &>(*classNamed("DelayElement")))));
    const auto countAfter = [&](Qt::Key key) {
        QTest::keyClick(focus(), key);
        settle();
        return countOfItems() + page->children().size();
    };
    const std::pair<const char *, std::function<void()>> selections[] = {
        {"Name", [] {}},
        {"Duration",
         [&] { named<QAbstractScrollArea>(*window, "Page").setFocus(), perform(Command::SelectAll); }},
    };
    const size_t count = countOfItems() + 1;
    for (const auto &[field, select] : selections) {
        SCOPED_TRACE(field);
        select();
        auto &line = named<QLineEdit>(*open<InfoController>().front(), field);
        line.setFocus();
        QTest::keyClicks(&line, "5");
        EXPECT_EQ(countAfter(Qt::Key_Escape), count);
        EXPECT_EQ(countAfter(Qt::Key_Backspace), count);
    }
    EXPECT_EQ(countAfter(Qt::Key_Delete), count - 1);
}

TEST_F(Docks, TheNoteHasTheKeyboardOnceItIsChosenButNotWhileArrowKeysChoose)
{
    const Programming programming{{{"delay", "Delay"}}};
    InfoController &inspector = *open<InfoController>().front();
    auto &panel = named<QComboBox>(inspector, "Panel");
    const QWidget *outline = focus();
    Selection::announce({shared(&programming.block("delay"))});
    settle();
    const auto chooseFromList = [&](int row) {
        panel.showPopup();
        panel.view()->setCurrentIndex(panel.model()->index(row, 0));
        QTest::keyClick(panel.view(), Qt::Key_Return);
        settle();
    };
    chooseFromList(2);
    EXPECT_EQ(window->focusWidget(), outline) << "help is only read";
    for (int time = 0; time < 2; ++time) { // also when it is shown already
        window->setFocus();
        chooseFromList(1);
        EXPECT_EQ(window->focusWidget()->accessibleName(), "Note");
    }

    panel.setFocus();
    for (const int row : {2, 1, 0}) {
        QTest::keyClick(&panel, row == 2 ? Qt::Key_Down : Qt::Key_Up);
        settle();
        EXPECT_EQ(panel.currentIndex(), row);
        EXPECT_EQ(focus(), &panel);
    }
}

TEST_F(Docks, CommandsPassOverALockedInspectorUnlessAllAre)
{
    perform(Command::NewInspector);
    const InfoController &locked = *open<InfoController>()[0], &other = *open<InfoController>()[1];
    const auto showHelp = [&] {
        QTest::mouseClick(locked.titleBarWidget(), Qt::LeftButton);
        perform(Command::ShowQuickHelp);
    };
    named<QAbstractButton>(locked, "Lock").click();
    showHelp();
    EXPECT_EQ(locked.stateToRestore()["PanelSelection"], InfoController::Properties);
    EXPECT_EQ(other.stateToRestore()["PanelSelection"], InfoController::Help);
    EXPECT_EQ(focus(), &other);
    named<QAbstractButton>(other, "Lock").click();
    showHelp();
    EXPECT_EQ(locked.stateToRestore()["PanelSelection"], InfoController::Help);
}

TEST_F(Docks, CommandsAndKeysFromAPaletteAreForThePlaceBefore)
{
    const size_t count = countOfItems();
    const QWidget *outline = focus();
    auto &category = named<QComboBox>(*open<PaletteWindowController>().front(), "Category");
    category.setFocus();
    perform(Command::Copy);
    QTest::keyClick(&category, Qt::Key_Delete);
    settle();
    EXPECT_EQ(countOfItems(), count - 1);
    QTest::keySequence(&category, QKeySequence::Close);
    EXPECT_TRUE(open<PaletteWindowController>().empty() && window->isVisible());
    EXPECT_EQ(focus(), outline);

    auto &panel = named<QComboBox>(*open<InfoController>().front(), "Panel");
    panel.setFocus();
    perform(Command::ShowSources);
    category.setFocus();
    QTest::keySequence(&category, QKeySequence::Close);
    EXPECT_EQ(focus(), &panel);
}

TEST_F(Docks, GiveTheFocusBackWhenAnotherTabCoversThem)
{
    const QWidget *outline = focus();
    perform(Command::ShowProperties);
    InfoController &inspector = *open<InfoController>().front();
    auto &palette = *open<PaletteWindowController>().front();
    window->tabifyDockWidget(&inspector, &palette);
    inspector.raise();
    settle();
    named<QLineEdit>(inspector, "Name").setFocus();
    perform(Command::ShowTimers);
    EXPECT_EQ(focus(), outline);
}

TEST_F(Docks, CommandsGoToTheInspectorThatWasClickedLast)
{
    perform(Command::NewInspector);
    for (InfoController *each : open<InfoController>()) {
        QTest::mouseClick(each->titleBarWidget(), Qt::LeftButton);
        perform(Command::ShowQuickHelp);
        EXPECT_EQ(each->stateToRestore()["PanelSelection"], InfoController::Help);
        perform(Command::ShowProperties);
        EXPECT_EQ(each->stateToRestore()["PanelSelection"], InfoController::Properties);
    }

    window->tabifyDockWidget(open<InfoController>()[0], open<InfoController>()[1]);
    settle();
    auto &tabs = *window->findChild<QTabBar *>({}, Qt::FindDirectChildrenOnly);
    for (int i : {0, 1, 0}) {
        QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(i).center());
        perform(Command::ShowNote);
        EXPECT_EQ(tabs.currentIndex(), i);
    }
}

TEST_F(Docks, LeaveRoomOnASmallScreen)
{
    const QSize least = window->minimumSizeHint();
    EXPECT_LE(least.width(), 1024);
    EXPECT_LE(least.height(), 600);
}
