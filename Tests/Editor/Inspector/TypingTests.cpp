#include "InspectorWindow.h"

#include "Editor/Inspector/Help.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Programming/Notes/ElementNote.h"

#include <QClipboard>
#include <QFontDatabase>
#include <QFontDialog>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextBrowser>
#include <QTreeWidget>

using namespace Platform;

TEST_F(InspectorWindow, AnEmptyClipboardPastesNothingIntoAnyTextOfSeveralLines)
{
    const Item block = make("KeyboardStringElement");
    select({block});
    Inspector::openHelpBook({}, &window);
    QApplication::clipboard()->setMimeData(new QMimeData);
    for (QWidget *field :
         std::initializer_list<QWidget *>{&control<QPlainTextEdit>("ON Text"), &control<QTextEdit>("Note"),
                                          &control<QTextBrowser>("Gantrix Help")}) {
        QTest::keyClick(field, 'V', Qt::ControlModifier);
        Commands::perform(Command::Paste, field);
    }
    EXPECT_FALSE(undoManager->canUndo());
}

TEST_F(InspectorWindow, ATabIsTypedIntoATextAndControlTabLeadsOn)
{
    const Item block = make("KeyboardStringElement", {{"True Text", ""}});
    select({block});
    auto &field = control<QPlainTextEdit>("ON Text");
    type(field, "a\tb");
    EXPECT_EQ(valuesOf(block)["True Text"], "a\tb");
    QTest::keyClick(&field, Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(window.focusWidget(), &control<QPlainTextEdit>("OFF Text"));
}

TEST_F(InspectorWindow, WhatIsTypedAfterUndoAndRedoLandsWhereTheyHaveChangedTheText)
{
    const Item text = make("KeyboardStringElement"), script = make("AppleScriptElement");
    const struct {
        Item item;
        const char *field, *property;
        int panel = InfoController::Properties;
    } cases[] = {{item("p"), "Name", "text"},
                 {text, "ON Text", "plainText"},
                 {script, "Script Source", "plainText"},
                 {text, "Note", "plainText", InfoController::Note}};
    for (const auto &[item, name, property, panel] : cases) {
        SCOPED_TRACE(name);
        window.showContent(panel);
        select({item});
        auto &field = control<QWidget>(name);
        const auto press = [&](const QKeySequence &keys) {
            QTest::keySequence(&field, keys);
            settle();
        };
        const auto finish = [&] {
            window.propertiesController()->finishEditing();
            UndoStep::begin();
        };
        type(field, "one two");
        finish();
        for (const int key : {Qt::Key_Home, Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_X})
            press(key);
        finish();
        press(QKeySequence::Undo);
        press(Qt::Key_Y);
        EXPECT_EQ(field.property(property).toString(), "oney two");
        finish();
        press(QKeySequence::Undo);
        press(QKeySequence::Redo);
        press(Qt::Key_Z);
        EXPECT_EQ(field.property(property).toString(), "oneyz two");
    }
}

TEST_F(InspectorWindow, AStepOfUndoIsWhatWasTypedOrDeletedInOneGo)
{
    const Item text = make("KeyboardStringElement", {{"True Text", ""}}), script = make("AppleScriptElement");
    const struct {
        Item item;
        const char *field;
        int panel = InfoController::Properties;
    } cases[] = {{text, "ON Text"}, {script, "Script Source"}, {text, "Note", InfoController::Note}};
    for (const auto &[item, name, panel] : cases) {
        SCOPED_TRACE(name);
        select({item});
        window.showContent(panel);
        auto &field = control<QWidget>(name);
        const auto press = [&](std::initializer_list<QKeySequence> keys) {
            for (const QKeySequence &key : keys) {
                QTest::keySequence(&field, key);
                settle();
            }
            return field.property("plainText").toString();
        };
        field.setFocus();
        EXPECT_EQ(press({Qt::Key_A, Qt::Key_B, Qt::Key_Return, Qt::Key_C}), "ab\nc");
        press({QKeySequence::SelectAll, Qt::Key_X, Qt::Key_Y});
        EXPECT_EQ(press({QKeySequence::Undo}), "ab\nc") << "typed over";
        QApplication::clipboard()->setText("d\ne");
        press(
            {QKeySequence::SelectAll, QKeySequence::Paste, QKeySequence::SelectPreviousLine, Qt::Key_Delete});
        EXPECT_EQ(press({QKeySequence::Undo}), "d\ne") << "deleted";
        EXPECT_EQ(press({QKeySequence::Undo}), "ab\nc") << "pasted over";
        EXPECT_EQ(press({QKeySequence::Undo}), "ab") << "the last line";
        EXPECT_EQ(press({QKeySequence::Undo}), "");
        EXPECT_EQ(press({QKeySequence::Redo, QKeySequence::Redo}), "ab\nc");

        EXPECT_EQ(press({Qt::Key_D, QKeySequence::MoveToStartOfLine, Qt::Key_E, Qt::Key_F}), "ab\nefcd");
        EXPECT_EQ(press({QKeySequence::Undo}), "ab\ncd") << "typed elsewhere in the line";
        EXPECT_EQ(press({QKeySequence::SelectAll, Qt::Key_Delete, Qt::Key_G, Qt::Key_H}), "gh");
        EXPECT_EQ(press({QKeySequence::Undo}), "") << "typed after a deletion";
        EXPECT_EQ(press({QKeySequence::Undo}), "ab\ncd");
        EXPECT_EQ(press({QKeySequence::MoveToEndOfDocument, Qt::Key_Backspace, Qt::Key_Backspace}), "ab\n");
        EXPECT_EQ(press({QKeySequence::Undo}), "ab\ncd") << "deleted letter after letter";

        press({QKeySequence::SelectAll, Qt::Key_Delete, Qt::Key_E});
        for (const char *waiting : {"´", ""}) {
            QInputMethodEvent accent(waiting, {});
            accent.setCommitString(*waiting ? "" : "é");
            QApplication::sendEvent(&field, &accent);
        }
        EXPECT_EQ(press({Qt::Key_F}), "eéf");
        EXPECT_EQ(press({QKeySequence::Undo}), "") << "typed with a dead key";
        QApplication::clipboard()->setText("xyz");
        press({Qt::Key_A, Qt::Key_B, Qt::Key_C, QKeySequence::SelectPreviousChar,
               QKeySequence::SelectPreviousChar, QKeySequence::Paste});
        EXPECT_EQ(press({QKeySequence::Undo}), "abc") << "pasted over one letter less";
        press({QKeySequence::MoveToStartOfLine, QKeySequence::SelectNextChar, Qt::Key_X, Qt::Key_Y});
        EXPECT_EQ(press({QKeySequence::Undo}), "abc") << "typed over one letter";
    }
}

TEST_F(InspectorWindow, UndoLeavesALongTextWhereItIs)
{
    select({make("KeyboardStringElement", {{"True Text", ""}})});
    QApplication::clipboard()->setText(QString("line\n").repeated(100));
    for (const auto &[name, panel] :
         {std::pair("ON Text", InfoController::Properties), {"Note", InfoController::Note}}) {
        window.showContent(panel);
        auto &field = control<QAbstractScrollArea>(name);
        field.setFocus();
        const auto press = [&](const QKeySequence &keys) {
            QTest::keySequence(&field, keys);
            settle();
            return field.verticalScrollBar()->value();
        };
        press(QKeySequence::Paste);
        press(QKeySequence::MoveToPreviousPage);
        press(QKeySequence::MoveToPreviousPage);
        field.verticalScrollBar()->triggerAction(QAbstractSlider::SliderSingleStepAdd);
        const int inSight = press(Qt::Key_X);
        EXPECT_EQ(press(QKeySequence::Undo), inSight) << name;
        EXPECT_EQ(field.property("plainText").toString().size(), 500);
    }
}

TEST_F(InspectorWindow, ALongNoteIsShownFromItsBeginningAndThenKeepsItsPlace)
{
    for (const QString line : {"one\n", "two\n"}) {
        const auto block = as<ActionElement>(make("DelayElement"));
        block->note()->setProperty(QVariant::fromValue(AttributedText(line.repeated(100), {})),
                                   "AttributedText");
        select({block});
        window.showContent(InfoController::Note);
        auto &field = control<QAbstractScrollArea>("Note");
        EXPECT_GT(field.verticalScrollBar()->maximum(), 500);
        EXPECT_LT(field.verticalScrollBar()->value(), 10);
        field.verticalScrollBar()->setValue(300);
        QTest::mouseClick(field.viewport(), Qt::LeftButton);
        QTest::keyClick(&field, 'x');
        field.clearFocus();
        undo();
        settle();
        EXPECT_EQ(field.verticalScrollBar()->value(), 300);
    }
}

TEST_F(InspectorWindow, WhoTypesOnInANoteWritesBehindIt)
{
    window.showContent(InfoController::Note);
    auto &field = control<QAbstractScrollArea>("Note");
    for (const QString text : {"one two", "six two"}) {
        const auto block = as<ActionElement>(make("DelayElement"));
        block->note()->setProperty(QVariant::fromValue(AttributedText(text, {})), "AttributedText");
        select({block});
        field.setFocus();
        QTest::keyClick(&field, 'x');
        EXPECT_EQ(block->note()->attributedText().string(), text + 'x');
        field.clearFocus();
    }
}

TEST_F(InspectorWindow, WhoTypesOnAfterUndoHasChosenAnotherItemWritesAtTheEnd)
{
    const struct {
        const char *field;
        Items items;
    } cases[] = {{"ON Text",
                  {make("KeyboardStringElement", {{"True Text", "one\ntwo"}}),
                   make("KeyboardStringElement", {{"True Text", "x"}})}},
                 {"Name", {item("p"), item("a1")}}};
    for (const auto &[name, items] : cases) {
        select({items[1]});
        control<QWidget>(name).setFocus();
        select({items[0]});
        const QString before = control<QWidget>(name).property("text").toString() +
                               control<QWidget>(name).property("plainText").toString();
        QTest::keyClick(window.focusWidget(), 'z');
        const QString after = control<QWidget>(name).property("text").toString() +
                              control<QWidget>(name).property("plainText").toString();
        EXPECT_EQ(after, before + "z");
    }
}

TEST_F(InspectorWindow, AnExchangeThatWasAddedAndNotTouchedWritesNothing)
{
    const Item block = make("NumberExchangeElement", {{"ExchangeDict", QVariantMap{{"0", 5}, {"1", 6}}}});
    select({block});
    control<QAbstractButton>("Add").click();
    post(EditorDelegateAboutToSave);
    EXPECT_FALSE(undoManager->canUndo());

    auto &table = control<QTreeWidget>("Exchanges");
    table.editItem(table.topLevelItem(1), 1);
    type(*table.findChildren<QLineEdit *>().last(), "7");
    post(EditorDelegateAboutToSave);
    EXPECT_TRUE(areEqual(valuesOf(block)["ExchangeDict"], QVariantMap{{"0", 5}, {"1", 7}}));
}

TEST_F(InspectorWindow, ANoteCanBeBoldWhereTheDesktopsFontIsAnotherNameOfAFamily)
{
    QApplication::setFont(QFont("Sans Serif"));
    select({make("DelayElement")});
    window.showContent(InfoController::Note);
    control<QAbstractButton>("Font…").click();
    const QString family = window.findChild<QFontDialog *>()->currentFont().family();
    EXPECT_TRUE(QFontDatabase::styles(family).contains("Bold")) << qPrintable(family);
}

TEST_F(InspectorWindow, ANewSizeLeavesANoteItsBoldAndItalic)
{
    const auto block = as<ActionElement>(make("DelayElement"));
    const auto textIn = [](double size) {
        AttributedText text("bold", {.fontSize = size, .bold = true});
        text.append("italic", {.fontSize = size, .italic = true});
        return text;
    };
    block->note()->setProperty(QVariant::fromValue(textIn(11)), "AttributedText");
    window.showContent(InfoController::Note);
    select({block});
    control<QAbstractButton>("Font…").click();
    auto &dialog = *window.findChild<QFontDialog *>();
    QFont font = dialog.currentFont();
    font.setPointSize(18);
    dialog.setCurrentFont(font);
    dialog.accept();
    EXPECT_EQ(block->note()->attributedText(), textIn(18));
}

TEST_F(InspectorWindow, EachFinishedEntryOfAFieldIsAStepOfItsOwn)
{
    const Item block = make("DelayElement", {{"Interval", 1}});
    select({block});
    auto &field = control<QLineEdit>("Duration");
    for (const char *entry : {"25", "34"}) {
        type(field, entry);
        QTest::keyClick(&field, Qt::Key_Return);
    }
    undoManager->undo();
    EXPECT_EQ(valuesOf(block)["Interval"].toDouble(), 25);
    undoManager->undo();
    EXPECT_EQ(valuesOf(block)["Interval"].toDouble(), 1);
}
