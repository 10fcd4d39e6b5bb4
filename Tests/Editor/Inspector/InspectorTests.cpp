#include "Editor/Inspector/InspectorWindow.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/Texts/HelpTexts.h"
#include "Editor/Inspector/Help.h"
#include "Editor/Page/PageSelection.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/ToolTips.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Kit/Widgets.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Programming/Notes/ElementNote.h"
#include "Programming/Output/BeepElement.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QTabBar>
#include <QTabWidget>
#include <QTest>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <QToolTip>
#include <QTreeWidget>

using namespace Inspector;
using namespace Platform;

namespace
{

TEST_F(InspectorWindow, EveryControlOfEveryPanelChangesItsSettingInAllObjectsAsOneStep)
{
    // Properties that others are worked out from.
    const QStringList derived{"HasMouseDownAction",
                              "RepeaterElementProperty_TimerPeriod",
                              "RepeaterElementProperty_RepeaterMagnitude",
                              "True Keys",
                              "False Keys",
                              "ResultPendingValue",
                              "Attributes",
                              "CanSetDetachedValue",
                              "CanSetUpdateOnModifierChange",
                              "CanSetUseIncorrectModifierValue",
                              "OutputType"};
    for (const Panel &panel : panels()) {
        if (panel.controls.empty())
            continue;
        SCOPED_TRACE(panel.name);
        select({sampleOf(panel), sampleOf(panel)});
        FormTrial{*window.propertiesController(), derived}.everyControlChangesItsSetting();
    }
}

/// The table is checked against the objects: they take every choice that it offers, and it offers what they
/// have.
TEST_F(InspectorWindow, EveryChoiceIsStoredAndShownAndDifferingOnesShowAsSuch)
{
    for (const Panel &panel : panels()) {
        if (panel.controls.empty())
            continue;
        SCOPED_TRACE(panel.name);
        select({sampleOf(panel), sampleOf(panel)});
        FormTrial{*window.propertiesController()}.everyChoiceIsStoredAndShown();
    }
}

TEST_F(InspectorWindow, EveryPanelFitsTheWindow)
{
    takeSheetPalette();
    QList<QPixmap> pictures;
    const QFont usual = QApplication::font();
    for (const double points : {usual.pointSizeF(), 12.0, 14.0}) {
        QFont font = usual;
        font.setPointSizeF(points);
        QApplication::setFont(font);
        for (const Panel &panel : panels()) {
            if (panel.controls.empty())
                continue;
            select({sampleOf(panel)});
            const PropertiesController *form = window.propertiesController();
            auto *tabs = form->findChild<QTabWidget *>();
            for (int tab = 0; tab < (tabs ? tabs->count() : 1); ++tab) {
                if (tabs && !tabs->isTabVisible(tab))
                    continue;
                if (tabs)
                    tabs->setCurrentIndex(tab);
                settle();
                EXPECT_EQ(excessWidth(*form, PropertiesController::formWidth()), 0) << panel.name << points;
                pictures << window.grab();
            }
        }
    }
    QApplication::setFont(usual);
    for (const int content : {InfoController::Note, InfoController::Help}) {
        select({make("DelayElement")});
        window.showContent(content);
        settle();
        pictures << window.grab();
    }
    saveSheet("Inspector", pictures);
}

TEST_F(InspectorWindow, OnlyASingleKeyFromThePagesMenuWaitsForItsKey)
{
    for (const bool isFromMenu : {true, false}) {
        Selection::announce({make("SingleKeyElement")},
                            {{ActionElementCreatedViaContextualMenu, isFromMenu}});
        settle();
        EXPECT_EQ(control<QAbstractButton>("Capture").isChecked(), isFromMenu);
    }
}

TEST_F(InspectorWindow, OfSeveralInspectorsTheLastUsedThatIsNotLockedWaitsForTheKey)
{
    QMainWindow mainWindow;
    const auto list = InfoController::restoreAll(&mainWindow);
    list->place([&](Dock &first) { mainWindow.addDockWidget(Qt::RightDockWidgetArea, &first); });
    mainWindow.show();
    list->showContent(0);
    list->showContent(0);
    settle();
    const std::vector<Dock *> docks = list->docks();
    const auto button = [&](size_t index, const QString &name) {
        return &named<QAbstractButton>(*docks[index], name);
    };
    button(0, "Lock")->click();
    Selection::announce({make("SingleKeyElement")}, {{ActionElementCreatedViaContextualMenu, true}});
    settle();
    EXPECT_TRUE(button(1, "Capture")->isChecked());
    EXPECT_FALSE(button(2, "Capture")->isChecked());
}

TEST_F(InspectorWindow, EveryKindOfBlockHasAPanelAndHelpAndAMixOfOneFamilyHasTheFamilys)
{
    for (const Panel &panel : panels())
        for (const char *className : panel.classes)
            EXPECT_TRUE(classNamed(className)) << className;
    for (const Class *each : allClasses()) {
        const QString name = each->name;
        if (!each->isKindOf(ActionElement::classObject) || !each->make || name.startsWith("MIDI") ||
            name.startsWith("Test") || name == "DeltaElement")
            continue;
        const Items block{as<CorvaneElement>(each->make())};
        EXPECT_TRUE(panelFor(block)) << each->name;
        EXPECT_EQ(helpFor(block).title, block.front()->elementUserVisibleType()) << each->name;
    }
    const auto titleOfMix = [](const char *one, const char *other) {
        return helpFor({as<CorvaneElement>(classNamed(one)->make()),
                        as<CorvaneElement>(classNamed(other)->make())})
            .title;
    };
    EXPECT_EQ(titleOfMix("ButtonElement", "AxisElement"), "Device Control");
    EXPECT_EQ(titleOfMix("VirtualButtonElement", "VirtualAxisElement"), "Virtual Device Control");
    EXPECT_EQ(titleOfMix("BooleanAppleScriptElement", "IntegerAppleScriptElement"), "Script");
    EXPECT_EQ(titleOfMix("ButtonElement", "VirtualButtonElement"), "");
}

TEST_F(InspectorWindow, TypedTextBecomesAValueByTheRuleOfItsField)
{
    const struct {
        const char *className, *property, *field, *typed;
        QVariant stored;
        const char *shown;
    } cases[] = {
        {"DelayElement", "Interval", "Duration", "0.125", 0.13, "0.13"},
        {"DelayElement", "Interval", "Duration", "1.", 1, "1"},
        {"DelayElement", "Interval", "Duration", "", 0, "0"},
        {"DelayElement", "Interval", "Duration", "soon", 3, "3"},
        {"DelayElement", "Interval", "Duration", "inf", 3, "3"},
        {"DelayElement", "Interval", "Duration", "0,5", 0.5, "0.5"},
        {"DelayElement", "Interval", "Duration", "0.5 s", 0.5, "0.5"},
        {"DelayElement", "Interval", "Duration", "500 ms", 3, "3"},
        {"DelayElement", "Interval", "Duration", "1/2", 3, "3"},
        {"DelayElement", "Interval", "Duration", "-2", 3, "3"},
        {"PulseElement", "PulseWidth", "Duration", "0.126", 0.126, "0.126"},
        {"PulseElement", "PulseWidth", "Duration", "-2", 3, "3"},
        {"StrobeElement", "StrobesPerSecond", "Rate", "45", 30, "30"},
        {"MultiClickElement", "ClickInterval", "Time Interval", "", 0.15, "0.15"},
        {"MultiClickElement", "ClickInterval", "Time Interval", "0", 0, "0"},
        {"MultiClickElement", "ClickCount", "Pulse Count", "-1", 3, "3"},
        {"MultiClickElement", "ClickCount", "Pulse Count", "1.5", 3, "3"},
        {"IntegerProductElement", "ValueOffset", "Constant", "", 1, "1"},
        {"IntegerProductElement", "ValueOffset", "Constant", "2.50", 2.5, "2.5"},
        {"IntegerSumElement", "ValueOffset", "Constant", "", 0, "0"},
        {"IntegerSumElement", "ValueOffset", "Constant", "10,000", 10000, "10,000"},
        {"CounterElement", "MaximumValue", "Maximum", "12.6", 13, "13"},
        {"CounterElement", "MaximumValue", "Maximum", "1,5", 2, "2"},
        {"CounterElement", "MaximumValue", "Maximum", "-70000", -65535, "-65,535"},
        {"CounterElement", "Increment", "Increment", "-4", 4, "4"},
        {"ScrollWheelElement", "Movement", "Distance", "-2", -2, "-2"},
        {"ScrollWheelElement", "Movement", "Distance", "1,5", 3, "3"},
        {"ModifierElement", "Name", "Name", "", "", ""},
        {"ElementPage", "Title", "Name", " ", "3", "3"},
        {"VirtualMouse", "Name", "Name", " Left Hand ", "Left Hand", "Left Hand"},
    };
    for (const auto &[className, property, name, typed, stored, shown] : cases) {
        SCOPED_TRACE(std::string(className) + ": " + typed);
        const Item element = make(className, {{property, 3}, {"UseValueOffset", true}});
        select({element});
        QLineEdit &field = control<QLineEdit>(name);
        type(field, typed);
        EXPECT_EQ(field.text(), typed);
        post(EditorDelegateAboutToSave);
        EXPECT_EQ(valuesOf(element)[property], stored);
        field.clearFocus();
        EXPECT_EQ(field.text(), shown);
    }
}

TEST_F(InspectorWindow, ARefusedTextGivesEachBlockBackWhatItHad)
{
    const Items both{make("CursorElement", {{"Action", 3}, {"X Location", 7}}),
                     make("CursorElement", {{"Action", 11}, {"X Location", 9}})};
    const QVariantMap before[] = {valuesOf(both[0]), valuesOf(both[1])};
    select(both);
    auto &field = control<QLineEdit>("Horizontal");
    type(field, "12");
    EXPECT_EQ(valuesOf(both[0])["X Location"], 12);
    type(field, "12 o");
    EXPECT_EQ(valuesOf(both[0]), before[0]);
    EXPECT_EQ(valuesOf(both[1]), before[1]);
    field.clearFocus();
    EXPECT_EQ(field.text(), "");
}

TEST_F(InspectorWindow, ADigitLessInANumberOfThousandsIsATenthOfIt)
{
    const Item sum = make("IntegerSumElement", {{"ValueOffset", 10000}, {"UseValueOffset", true}});
    select({sum});
    auto &field = control<QLineEdit>("Constant");
    EXPECT_EQ(field.text(), "10,000");
    field.setFocus();
    QTest::keyClick(&field, Qt::Key_End);
    QTest::keyClick(&field, Qt::Key_Backspace);
    EXPECT_EQ(valuesOf(sum)["ValueOffset"], 1000);
}

TEST_F(InspectorWindow, TabGoesAroundThroughAllOfAPanel)
{
    for (const Panel &panel : panels()) {
        SCOPED_TRACE(panel.name);
        const Item sample = sampleOf(panel);
        sample->setProperties({{"Cancel Action", 1}}); // not the first of its radio buttons
        select({sample});
        QStringList expected;
        for (const QWidget *each : window.findChildren<QWidget *>())
            if (each->focusPolicy() & Qt::TabFocus && each->isVisible() && each->isEnabled() &&
                !each->focusProxy() && !each->inherits("QRadioButton"))
                expected << each->accessibleName();
        for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab}) {
            QStringList reached;
            window.setFocus();
            for (qsizetype i = 0; i < 2 * expected.size(); ++i) {
                const bool typesTab = key == Qt::Key_Tab && window.focusWidget()->inherits("QPlainTextEdit");
                QTest::keyClick(window.focusWidget(), key, typesTab ? Qt::ControlModifier : Qt::NoModifier);
                if (const auto *radio = qobject_cast<QRadioButton *>(window.focusWidget()))
                    EXPECT_TRUE(radio->isChecked()) << qPrintable(radio->text());
                else
                    reached << window.focusWidget()->accessibleName();
            }
            if (key == Qt::Key_Tab) {
                EXPECT_EQ(reached.mid(0, 4), QStringList({"Pull Off", "Close", "Panel", "Lock"}));
            }
            EXPECT_EQ(QSet(reached.begin(), reached.end()), QSet(expected.begin(), expected.end()));
        }
    }
}

TEST_F(InspectorWindow, TabKeepsToTheReadingOrderAlsoThroughWhatIsSwitchedOnLater)
{
    window.resize(window.width(), 1500);
    for (const Panel &panel : panels()) {
        select({sampleOf(panel)});
        auto *tabs = window.findChild<QTabWidget *>();
        for (int tab = 0; tab < (tabs ? tabs->count() : 1); ++tab) {
            if (tabs)
                tabs->setCurrentIndex(tab);
            for (QWidget *each : window.findChildren<QWidget *>())
                each->setEnabled(true);
            settle();
            QRect last;
            for (const QWidget *each : Widgets::tabStopsIn(window)) {
                const QRect next(each->mapTo(&window, QPoint()), each->size());
                EXPECT_TRUE(next.bottom() > last.top() || next.left() > last.right())
                    << panel.name << ": " << qPrintable(each->accessibleName());
                last = next;
            }
        }
    }
}

TEST_F(InspectorWindow, WhatIsPressedOnThePageShowsOnlyAtTheRelease)
{
    const Items both{make("DelayElement"), make("PulseElement")};
    select({both[0]});
    QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, {5, 5});
    select({both[1]});
    EXPECT_EQ(window.selectedObjects().front(), both[0]);
    QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, {5, 5});
    testMachine().advance(0.02); // it looks once a frame
    settle();
    EXPECT_EQ(window.selectedObjects().front(), both[1]);
}

TEST_F(InspectorWindow, EnabledItemsShowAsSuchWhetherOrNotTheirGroupLetsThemRun)
{
    item("C")->doDisable();
    select(items("c1,p"));
    QCheckBox &box = control<QCheckBox>("Enabled");
    EXPECT_EQ(box.checkState(), Qt::Checked);
    box.click();
    EXPECT_EQ(shape(), "A[a1,a2,a3,B[b1]],-C[-c1],-p");
}

TEST_F(InspectorWindow, TheUndoKeyTakesBackANameThatIsStillBeingTyped)
{
    select({make("VirtualMouse", {{"Name", "Left"}})});
    item("p")->doDisable();
    QLineEdit &field = control<QLineEdit>("Name");
    type(field, "Right");
    QTest::keySequence(&field, QKeySequence::Undo);
    settle();
    EXPECT_EQ(field.text(), "Left");
    EXPECT_EQ(item("p")->enabledState(), EnabledState::Disabled);
}

TEST_F(InspectorWindow, ChoosingThePanelThatIsShownLeavesTheCaretWhereItIs)
{
    select(items("p"));
    QLineEdit &field = control<QLineEdit>("Name");
    field.setFocus();
    QComboBox &panels = control<QComboBox>("Panel");
    panels.showPopup();
    QTest::keyClick(panels.view(), Qt::Key_Return);
    settle();
    EXPECT_EQ(window.focusWidget(), &field);
}

TEST_F(InspectorWindow, FieldsTakeDroppedTextButNotTheTitleOfAnItem)
{
    QMimeData text;
    text.setText("dropped");
    const auto expectOnlyText = [&](QWidget &field) {
        EXPECT_FALSE(drop(*ItemTransfer::dragData(items("a2")), field));
        EXPECT_TRUE(drop(text, field));
    };
    select(items("a1"));
    expectOnlyText(control<QLineEdit>("Name"));
    select({make("KeyboardStringElement")});
    expectOnlyText(*control<QPlainTextEdit>("ON Text").viewport());
}

TEST_F(InspectorWindow, DifferingValuesShowAsSuchAndAnEmptiedFieldLeavesThem)
{
    const Items both{
        make("AccumulatorElement", {{"InitialValue", 1}, {"LimitBehavior", 0}, {"HasResetInput", true}}),
        make("AccumulatorElement", {{"InitialValue", 2}, {"LimitBehavior", 1}, {"HasResetInput", false}})};
    select(both);
    EXPECT_EQ(control<QLineEdit>("Initial Value").placeholderText(), "<Multiple>");
    EXPECT_TRUE(std::ranges::none_of(window.findChildren<QRadioButton *>(), &QRadioButton::isChecked));
    type(control<QLineEdit>("Maximum"), "");
    EXPECT_FALSE(undoManager->canUndo());

    QCheckBox &box = control<QCheckBox>("RESET Input");
    EXPECT_EQ(box.checkState(), Qt::PartiallyChecked);
    for (const Qt::CheckState next : {Qt::Checked, Qt::Unchecked, Qt::Checked}) {
        box.click();
        EXPECT_EQ(box.checkState(), next);
    }
}

TEST_F(InspectorWindow, ARunOfEditsIsOneStepWhichTheUndoKeyTakesBackInAField)
{
    const Items both{make("DelayElement", {{"Interval", 1}}), make("DelayElement", {{"Interval", 2}})};
    select(both);
    type(control<QLineEdit>("Duration"), "5");
    select({both[1]});
    QLineEdit &field = control<QLineEdit>("Duration");
    type(field, "0.25");
    control<QRadioButton>("Continue Delay").click();

    QContextMenuEvent click(QContextMenuEvent::Mouse, {}, {});
    QApplication::sendEvent(&field, &click);
    auto *menu = field.findChild<QMenu *>();
    EXPECT_TRUE(menu->actions().first()->text().startsWith("Cu&t"));
    menu->close();

    QTest::keySequence(&field, QKeySequence::Undo);
    settle();
    EXPECT_EQ(field.text(), "5");
    EXPECT_TRUE(control<QRadioButton>("Cancel Delay").isChecked());
    undoAndShow();
    EXPECT_EQ(valuesOf(both[0])["Interval"], 1);
    EXPECT_EQ(field.text(), "2");
}

TEST_F(InspectorWindow, WhatIsTypedIntoSeveralObjectsIsOneStepAndTheNextControlAnother)
{
    // The first key leaves the second block as it is.
    const Items both{make("DelayElement", {{"Interval", 1}}), make("DelayElement", {{"Interval", 2}})};
    const auto intervals = [&] {
        return valuesOf(both[0])["Interval"].toString() + ' ' + valuesOf(both[1])["Interval"].toString();
    };
    select(both);
    type(control<QLineEdit>("Duration"), "2.75");
    control<QRadioButton>("Continue Delay").click();
    settle();
    type(control<QLineEdit>("Duration"), "10");
    undoAndShow();
    undoAndShow();
    EXPECT_EQ(intervals(), "2.75 2.75");
    undoAndShow();
    EXPECT_EQ(intervals(), "1 2");
    EXPECT_FALSE(undoManager->canUndo());
    undoManager->redo();
    EXPECT_EQ(intervals(), "2.75 2.75");
}

/// What is typed replaces the texts of all.
TEST_F(InspectorWindow, TheHeadingSaysHowManyObjectsAreSelected)
{
    const Item text = make("KeyboardStringElement"), other = make("KeyboardStringElement");
    select({text});
    EXPECT_TRUE(says("Text Selected"));
    select({text, other});
    EXPECT_TRUE(says("Text Selected (2)"));
    select({text, make("DelayElement")});
    EXPECT_TRUE(says("<Multiple Selection>"));
}

TEST_F(InspectorWindow, ALockedWindowKeepsItsObjectsUntilUndoTakesOneAway)
{
    const auto page = as<ElementPage>(item("p"));
    const Item added = make("DelayElement");
    page->removeChild(added);
    page->doAddChildren({added});
    select({added});
    control<QAbstractButton>("Lock").click();
    select(items("a1"));
    EXPECT_TRUE(says("Delay Selected"));
    undoAndShow();
    EXPECT_FALSE(window.isLocked());
    EXPECT_TRUE(says("Page Selected"));
}

TEST_F(InspectorWindow, TheTabOfALockedOneShowsTheNameAsItIs)
{
    select(items("p"));
    control<QAbstractButton>("Lock").click();
    as<ElementPage>(item("p"))->doChangeTitleTo("<h1>A</h1> & B");
    EXPECT_EQ(window.windowTitle(), "<h1>A</h1> && B");

    QTabBar tabs;
    tabs.addTab(window.windowTitle());
    tabs.setTabToolTip(0, window.windowTitle());
    tabs.show();
    const ToolTipFilter filter;
    const QPoint place = tabs.tabRect(0).center();
    QHelpEvent rest(QEvent::ToolTip, place, tabs.mapToGlobal(place));
    QApplication::sendEvent(&tabs, &rest);
    EXPECT_EQ(QTextDocumentFragment::fromHtml(QToolTip::text()).toPlainText(), "<h1>A</h1> & B");
    QToolTip::hideText();
}

TEST_F(InspectorWindow, SaysWhyThereIsNothingToEdit)
{
    const std::pair<Items, const char *> cases[] = {
        {{make("LogicNOTElement")}, "The Selected Item Has No Editable Properties"},
        {{make("RateElement"), make("RateElement")}, "The Selected Items Have No Editable Properties"},
        {{make("DelayElement"), item("p")}, "The Selected Items Cannot Be Edited At The Same Time"},
        {{make("LogicNOTElement"), make("LogicANDElement")}, "Inputs:"},
        {{}, "Select An Item To Edit Its Properties"},
    };
    for (const auto &[selection, text] : cases) {
        select(selection);
        EXPECT_TRUE(says(text)) << text;
    }
    EXPECT_EQ(helpFor(cases[3].first).title, "Logic");
    for (const HelpText &text : helpTexts)
        EXPECT_TRUE(!text.className || classNamed(text.className)) << text.className;
    EXPECT_TRUE(HelpLocalizer::stringWithIndex(86).startsWith("A virtual device"));
    EXPECT_TRUE(HelpLocalizer::stringWithIndex(87).isNull());
}

TEST_F(InspectorWindow, RemembersItsPanelAndTabAndFollowsTheToolTipSetting)
{
    select({make("MultiClickElement")});
    window.findChild<QTabWidget *>()->setCurrentIndex(1);
    EXPECT_EQ(InfoController(nullptr).findChild<QTabWidget *>()->currentIndex(), 1);
    select({make("MultiClickElement")});
    EXPECT_EQ(window.findChild<QTabWidget *>()->currentIndex(), 1);

    const ToolTipFilter filter;
    for (const bool areWanted : {false, true}) {
        CorvanePrefs::sharedPrefs().toolTipGUIElements = areWanted;
        QHelpEvent rest(QEvent::ToolTip, {1, 1}, {1, 1});
        QApplication::sendEvent(&control<QRadioButton>("Immediately"), &rest);
        EXPECT_EQ(QToolTip::isVisible(), areWanted);
    }

    for (const auto &[stored, shown] : {std::pair(3, 3), {4, 3}, {2, 2}}) {
        window.restoreWindowState({{"PanelSelection", stored}});
        EXPECT_EQ(window.stateToRestore()["PanelSelection"], shown);
    }
}

TEST_F(InspectorWindow, ControlsThatDependOnOthersFollowAtOnce)
{
    const Item pulses = make("MultiClickElement", {{"OffMode", 4}});
    select({pulses});
    type(control<QLineEdit>("Time Interval"), "0.754");
    EXPECT_EQ(control<QComboBox>("When the input").currentText(), "remains OFF for 0.75 s");
    EXPECT_EQ(window.propertiesController()->findChild<QSlider *>()->value(), 1897);
    control<QRadioButton>("Immediately").click();
    control<QRadioButton>("By the Input").click();
    EXPECT_EQ(valuesOf(pulses)["OffMode"], 4);

    select({make("RepeaterElement", {{"RepeaterElementProperty_TimerPeriod", 0.5}})});
    choose(control<QComboBox>("Unit"), 1);
    EXPECT_EQ(control<QLineEdit>("Rate").selectedText(), "0.5");
}

TEST_F(InspectorWindow, SoundsAreFoundByNameAndAnUnknownOneChoosesNothing)
{
    testMachine().otherPrograms().installedSounds = {{Sounds::Place::System, {"/sounds/bell.oga"}},
                                                     {Sounds::Place::User, {"/mine/horn.wav"}}};
    select({make("BeepElement", {{"OnSoundURL", QString(BeepElement::namedSoundURL) + "/bell"},
                                 {"OffSoundURL", "file:///gone/gong.wav"}})});
    settle();
    EXPECT_EQ(control<QComboBox>("ON Sound").currentText().trimmed(), "bell");
    EXPECT_EQ(control<QComboBox>("OFF Sound").currentIndex(), -1);

    testMachine().otherPrograms().installedSounds = {}; // the folders are not searched again
    select({make("BeepElement")});
    QStringList titles;
    for (const QComboBox &menu = control<QComboBox>("ON Sound"); titles.size() < menu.count();)
        titles << menu.itemText(int(titles.size()));
    EXPECT_EQ(titles.join('|'), "None||System Alert Sound||System|   bell||User|   horn");
}

TEST_F(InspectorWindow, AnItemDroppedOnTheFormBecomesTheTarget)
{
    select({make("PropertyElement")});
    drop(*ItemTransfer::dragData(items("a2")), *window.propertiesController());
    EXPECT_TRUE(says("a2"));
}

TEST_F(InspectorWindow, TabLeadsFromTheInputOfANewExchangeToItsOutput)
{
    const Item block = make("NumberExchangeElement");
    select({block});
    control<QAbstractButton>("Add").click();
    type(*window.focusWidget(), "5\t");
    type(*window.focusWidget(), "50");
    post(EditorDelegateAboutToSave);
    EXPECT_TRUE(areEqual(valuesOf(block)["ExchangeDict"], QVariantMap{{"5", 50}}));
}

TEST_F(InspectorWindow, ExchangesInWhichBlocksDifferSurviveEdits)
{
    const Items both{make("NumberExchangeElement", {{"ExchangeDict", QVariantMap{{"5", 50}}}}),
                     make("NumberExchangeElement", {{"ExchangeDict", QVariantMap{{"5", 60}, {"17", 70}}}})};
    select(both);
    QTreeWidget &table = control<QTreeWidget>("Exchanges");
    const auto edit = [&](int row, int column, const QString &text) {
        table.editItem(table.topLevelItem(row), column);
        type(*table.findChildren<QLineEdit *>().last(), text);
        post(EditorDelegateAboutToSave);
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    table.editItem(table.topLevelItem(1), 1);
    post(EditorDelegateAboutToSave); // nothing was typed
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    edit(1, 0, "8");
    edit(0, 1, "55");
    EXPECT_TRUE(areEqual(valuesOf(both[0])["ExchangeDict"], QVariantMap{{"5", 55}}));
    EXPECT_TRUE(areEqual(valuesOf(both[1])["ExchangeDict"], QVariantMap{{"5", 55}, {"17", 70}}));

    table.setCurrentItem(table.topLevelItem(0));
    control<QAbstractButton>("Remove").click();
    EXPECT_TRUE(areEqual(valuesOf(both[1])["ExchangeDict"], QVariantMap{{"17", 70}}));
    undoAndShow();
    EXPECT_EQ(table.topLevelItemCount(), 2);

    Commands::perform(Command::SelectAll, &table);
    Commands::perform(Command::Delete, &table);
    EXPECT_TRUE(valuesOf(both[1])["ExchangeDict"].toMap().isEmpty());
}

TEST_F(InspectorWindow, NotesAreTypedAndAlignedForAllSelectedBlocks)
{
    const Items both{make("DelayElement"), make("DwellElement")};
    const auto runs = [&](size_t index) {
        return as<ActionElement>(both[index])->note()->attributedText().runs();
    };
    window.showContent(InfoController::Note);
    QTextEdit &text = control<QTextEdit>("Note");
    select({both[0]});
    type(text, "one\rtwo");
    control<QAbstractButton>("Right").click();
    ASSERT_EQ(runs(0).size(), 2);
    EXPECT_EQ(runs(0)[0], (AttributedText::Run{"one\n", ElementNote::attributesForNewNote()}));
    EXPECT_EQ(runs(0)[1].style.alignment, TextAlignment::Right);

    select(both);
    EXPECT_EQ(text.placeholderText(), "<Multiple>");
    control<QAbstractButton>("Left").click();
    EXPECT_EQ(runs(0).value(0).text, "one\ntwo");
    settle();
    type(text, "x");
    EXPECT_EQ(runs(1).value(0).text, "x");
    undoAndShow();
    EXPECT_EQ(runs(0).value(0).text, "one\ntwo");
    EXPECT_TRUE(runs(1).isEmpty());

    select(items("p"));
    EXPECT_FALSE(text.isEnabled());
}

} // namespace
