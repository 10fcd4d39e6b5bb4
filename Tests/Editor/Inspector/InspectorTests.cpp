#include "../Shared/ItemTree.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/Texts/HelpTexts.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Forms/PropertiesController.h"
#include "Editor/Inspector/Help.h"
#include "Editor/Inspector/InfoController.h"
#include "Editor/Page/PageSelection.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Kit/Look.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Programming/Notes/ElementNote.h"
#include "Programming/Output/BeepElement.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/VirtualDevices/VirtualDeviceKinds.h"
#include "Support/TestMachine.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QTabWidget>
#include <QTest>
#include <QTextEdit>
#include <QTreeWidget>

using namespace Inspector;
using namespace Platform;

namespace
{

class InspectorWindow : public ItemTree
{
protected:
    InspectorWindow()
    {
        Look::install();
        Commands::offer(&window, {{Command::Undo, [this] { undo(); }}});
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    Item make(const char *className, const QVariantMap &settings = {})
    {
        const auto &itsClass = static_cast<const ElementClass &>(*classNamed(className));
        Item element;
        if (itsClass.isKindOf(ActionElement::classObject)) {
            element = ActionElement::actionElementWithDictionary(ActionElement::defaultDictionary(itsClass));
            as<ElementCollection>(item("p"))->addChild(element);
        } else {
            element = itsClass.make ? as<CorvaneElement>(itsClass.make()) : std::make_shared<VirtualMouse>();
            root->ElementCollection::addChild(element);
            element->setProperties({{"Title", "Item"}});
        }
        element->setProperties(settings);
        return element;
    }

    void settle() const
    {
        undoManager->endTurn();
        testMachine().settle();
        QApplication::processEvents();
    }
    void select(const Items &selection) const
    {
        Selection::announce(selection);
        settle();
    }
    void undoAndShow() const
    {
        undo();
        settle();
    }

    template <class Widget>
    Widget &control(const QString &name) const
    {
        for (Widget *widget : window.findChildren<Widget *>())
            if (widget->accessibleName() == name ||
                (widget->accessibleName().isEmpty() && widget->property("text") == name))
                return *widget;
        throw std::runtime_error("no control " + name.toStdString());
    }
    bool says(const QString &text) const
    {
        return std::ranges::any_of(window.findChildren<QLabel *>(), [&](const QLabel *label) {
            return label->isVisible() && label->text() == text;
        });
    }

    /// Over what the field holds. Each key is a turn of its own.
    void type(QWidget &field, const QString &text) const
    {
        field.setFocus();
        QTest::keySequence(&field, QKeySequence::SelectAll);
        if (text.isEmpty())
            QTest::keyClick(&field, Qt::Key_Backspace);
        for (const QChar character : text) {
            QTest::keyClick(&field, character.toLatin1());
            settle();
        }
    }
    static void choose(QComboBox &popUp, int index)
    {
        popUp.setCurrentIndex(index);
        Q_EMIT popUp.activated(index);
    }

    ControlView &viewOf(const Control &row) const
    {
        for (QWidget *widget : window.findChildren<QWidget *>())
            if (auto *view = dynamic_cast<ControlView *>(widget); view && &view->control() == &row)
                return *view;
        throw std::runtime_error(std::string("no view of ") + row.property);
    }
    /// Answers whether the widget took it.
    static bool drop(const QMimeData &data, QWidget &widget)
    {
        QDragEnterEvent enter({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QDropEvent event({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &enter);
        QApplication::sendEvent(&widget, &event);
        return event.isAccepted();
    }

    static QVariantMap valuesOf(const Item &element)
    {
        QVariantMap values;
        element->addPropertiesToDictionary(values);
        return values;
    }

    InfoController window{nullptr};
};

/// All that the user can read off the widgets.
QVariantList faceOf(const QWidget &form)
{
    QVariantList face;
    for (const QWidget *widget : form.findChildren<QWidget *>())
        for (const char *property : {"text", "plainText", "checked", "currentText", "enabled"})
            face << widget->property(property);
    for (const QSlider *slider : form.findChildren<QSlider *>())
        face << slider->value();
    return face;
}

TEST_F(InspectorWindow, EveryControlOfEveryPanelChangesItsSettingInAllObjectsAsOneStep)
{
    // Properties that others are worked out from.
    const QStringList derived{"HasMouseDownAction", "RepeaterElementProperty_TimerPeriod",
                              "RepeaterElementProperty_RepeaterMagnitude", "True Keys", "False Keys"};
    for (const Panel &panel : panels()) {
        if (panel.controls.empty())
            continue;
        const Items both{make(panel.classes.front()), make(panel.classes.front())};
        select(both);
        PropertiesController *form = window.propertiesController();
        ASSERT_TRUE(form) << panel.name;
        for (const QWidget *widget : form->findChildren<QWidget *>())
            if (widget->inherits("QAbstractButton") || widget->inherits("QComboBox")) {
                EXPECT_FALSE(widget->focusPolicy() & Qt::ClickFocus) << panel.name;
            }
        for (const Control &row : panel.controls) {
            if (!row.property || std::holds_alternative<Custom>(row.kind))
                continue;
            const ControlView *view = &viewOf(row);
            SCOPED_TRACE(std::string(panel.name) + ": " + row.property);
            if (row.enabledBy) {
                for (const bool isOn : {false, true}) {
                    for (const Item &each : both)
                        each->setProperties({{row.enabledBy, int(isOn)}});
                    settle();
                    EXPECT_EQ(view->isEnabled(), isOn);
                }
            }
            const QVariantMap before[] = {valuesOf(both[0]), valuesOf(both[1])};
            ASSERT_TRUE(before[0].contains(row.property));
            const QVariantList face = faceOf(*form);
            undoManager->removeAllActions();

            EXPECT_NE(view->focusProxy()->accessibleName(), "");
            if (auto *line = view->findChild<QLineEdit *>()) {
                type(*line, "17");
                QTest::keyClick(line, Qt::Key_Return);
                EXPECT_EQ(line->text(), "17");
            } else if (auto *lines = view->findChild<QPlainTextEdit *>()) {
                type(*lines, "17");
            } else if (auto *box = view->findChild<QCheckBox *>()) {
                box->click();
            } else if (auto *popUp = view->findChild<QComboBox *>()) {
                choose(*popUp, popUp->currentIndex() == 0 ? popUp->count() - 1 : 0);
            } else if (auto *slider = view->findChild<QSlider *>()) {
                QTest::keyClick(slider, Qt::Key_End);
            } else {
                const auto buttons = view->findChildren<QRadioButton *>();
                (buttons.first()->isChecked() ? buttons.last() : buttons.first())->click();
            }
            settle();
            EXPECT_NE(faceOf(*form), face);
            for (size_t i = 0; i < 2; ++i)
                for (const QVariantMap after = valuesOf(both[i]); const QString &key : after.keys())
                    if (key == row.property || !derived.contains(key)) {
                        EXPECT_EQ(areEqual(after[key], before[i][key]), key != row.property)
                            << key.toStdString();
                    }

            undoAndShow();
            EXPECT_FALSE(undoManager->canUndo());
            EXPECT_TRUE(areEqual(valuesOf(both[0]), before[0]) && areEqual(valuesOf(both[1]), before[1]));
            EXPECT_EQ(faceOf(*form), face);
        }
    }
}

/// The table is checked against the objects: they take every choice that it offers, and it offers what they
/// have.
TEST_F(InspectorWindow, EveryChoiceIsStoredAndShownAndDifferingOnesShowAsSuch)
{
    for (const Panel &panel : panels())
        for (const Control &row : panel.controls) {
            const auto *radio = std::get_if<RadioButtons>(&row.kind);
            const auto *popUp = std::get_if<PopUp>(&row.kind);
            const auto *box = std::get_if<CheckBox>(&row.kind);
            if (!radio && !popUp && !box)
                continue;
            SCOPED_TRACE(std::string(panel.name) + ": " + row.property);
            const Items both{make(panel.classes.front()), make(panel.classes.front())};
            for (const Item &each : row.enabledBy ? both : Items())
                each->setProperties({{row.enabledBy, 1}});
            select(both);
            const ControlView &view = viewOf(row);
            const auto buttons = view.findChildren<QAbstractButton *>();
            auto *menu = view.findChild<QComboBox *>();
            const auto shown = [&]() -> qsizetype {
                if (box)
                    return std::array{0, -1, 1}[size_t(view.findChild<QCheckBox *>()->checkState())];
                const auto checked = std::ranges::find_if(buttons, &QAbstractButton::isChecked);
                return menu                       ? menu->currentIndex()
                       : checked == buttons.end() ? -1
                                                  : checked - buttons.begin();
            };
            EXPECT_GE(shown(), 0);

            const std::vector<Choice> choices =
                box ? std::vector<Choice>{{box->off}, {box->on}}
                    : (radio ? radio->choices : popUp->choices)(valuesOf(both[0]));
            for (int index = 0; index < std::ssize(choices); ++index) {
                if (!choices[size_t(index)].value.isValid())
                    continue;
                if (shown() != index)
                    menu ? choose(*menu, index) : buttons[box ? 0 : index]->click();
                settle();
                EXPECT_EQ(shown(), index);
                for (const Item &each : both)
                    EXPECT_TRUE(areEqual(valuesOf(each)[row.property], choices[size_t(index)].value))
                        << index;
            }

            both[1]->setProperties({{row.property, shown() == 0 ? 1 : choices.front().value}});
            settle();
            EXPECT_EQ(shown(), -1);
        }
}

/// With INSPECTOR_SHEET set to a file, this also leaves a picture of all the panels there.
TEST_F(InspectorWindow, EveryPanelFitsTheWindow)
{
    if (qEnvironmentVariableIsSet("INSPECTOR_SHEET_DARK"))
        QApplication::setPalette(QPalette(QColor(0x31, 0x36, 0x3B), QColor(0x2A, 0x2E, 0x32)));
    QList<QPixmap> pictures;
    for (const Panel &panel : panels()) {
        if (panel.controls.empty())
            continue;
        select({make(panel.classes.front())});
        auto *tabs = window.findChild<QTabWidget *>();
        for (int tab = 0; tab < (tabs ? tabs->count() : 1); ++tab) {
            if (tabs)
                tabs->setCurrentIndex(tab);
            settle();
            EXPECT_EQ(window.findChild<QScrollArea *>()->horizontalScrollBar()->maximum(), 0) << panel.name;
            pictures << window.grab();
        }
    }
    for (const int content : {InfoController::Note, InfoController::Help}) {
        select({make("DelayElement")});
        window.showContent(content);
        settle();
        pictures << window.grab();
    }
    if (!qEnvironmentVariableIsSet("INSPECTOR_SHEET"))
        return;
    const QSize cell = window.size() + QSize(6, 6);
    QPixmap sheet(cell.width() * 7, cell.height() * int((pictures.size() + 6) / 7));
    sheet.fill(Qt::gray);
    QPainter painter(&sheet);
    for (int i = 0; i < pictures.size(); ++i)
        painter.drawPixmap(i % 7 * cell.width(), i / 7 * cell.height(), pictures[i]);
    sheet.save(qEnvironmentVariable("INSPECTOR_SHEET"));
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
    const auto list = InfoController::restoreWindows(nullptr);
    list->showContent(0);
    list->showContent(0);
    const std::vector<ToolWindow *> windows = list->windows();
    const auto button = [&](size_t index, const QString &name) {
        const auto buttons = windows[index]->findChildren<QAbstractButton *>();
        return *std::ranges::find(buttons, name, &QWidget::accessibleName);
    };
    settle();
    ASSERT_EQ(list->windows(), windows);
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
    EXPECT_EQ(titleOfMix("BooleanAppleScriptElement", "IntegerAppleScriptElement"), "AppleScript");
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
        {"PulseElement", "PulseWidth", "Duration", "0.126", 0.126, "0.126"},
        {"StrobeElement", "StrobesPerSecond", "Rate", "45", 30, "30"},
        {"MultiClickElement", "ClickInterval", "Time Interval", "", 0.15, "0.15"},
        {"MultiClickElement", "ClickInterval", "Time Interval", "0", 0, "0"},
        {"MultiClickElement", "ClickCount", "Pulse Count", "-1", 3, "3"},
        {"IntegerProductElement", "ValueOffset", "Constant", "", 1, "1"},
        {"IntegerProductElement", "ValueOffset", "Constant", "2.50", 2.5, "2.5"},
        {"IntegerSumElement", "ValueOffset", "Constant", "", 0, "0"},
        {"IntegerSumElement", "ValueOffset", "Constant", "1,0000", 10000, "10,000"},
        {"CounterElement", "MaximumValue", "Maximum", "12.6", 13, "13"},
        {"CounterElement", "MaximumValue", "Maximum", "-70000", -65535, "-65,535"},
        {"CounterElement", "Increment", "Increment", "-4", 4, "4"},
        {"ScrollWheelElement", "Movement", "Distance", "-2", -2, "-2"},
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
        EXPECT_EQ(field.text(), shown);
    }
}

TEST(InspectorNumbers, APointIsNoSeparatorOfThousandsWhereAFractionIsMeant)
{
    EXPECT_EQ(numberFromText("2,5", Number::Decimal), std::nullopt);
    QLocale::setDefault(QLocale::German);
    EXPECT_EQ(numberFromText("1.250", Number::Hundredths), 1.25);
    EXPECT_EQ(numberFromText("0.125", Number::Decimal), 0.125);
    EXPECT_EQ(numberFromText("2.5", Number::Decimal), 2.5);
    EXPECT_EQ(numberFromText(textFromNumber(1250.5, Number::Decimal), Number::Decimal), 1250.5);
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

    const auto hasToolTips = [&] {
        return std::ranges::any_of(window.findChildren<QWidget *>(),
                                   [](QWidget *each) { return each->toolTip().contains("the"); });
    };
    EXPECT_TRUE(hasToolTips());
    CorvanePrefs::sharedPrefs().toolTipGUIElements = false;
    post(NotificationName("PrefsControllerPrefsChanged"));
    EXPECT_FALSE(hasToolTips());

    for (const auto &[stored, shown] : {std::pair(3, 3), {4, 3}, {2, 2}}) {
        window.restoreWindowState({{"PanelSelection", stored}});
        EXPECT_EQ(window.windowState()["PanelSelection"], shown);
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
