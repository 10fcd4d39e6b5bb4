#include "Editor/Inspector/InspectorWindow.h"

#include "Programming/Arithmetic/NumberTestElements.h"

#include <QMenu>
#include <QPlainTextEdit>
#include <QTreeWidget>

using namespace Platform;

namespace
{

/// Each test runs with the menu and with the keys.
class HalfTyped : public InspectorWindow, public testing::WithParamInterface<const char *>
{
protected:
    void choose(Command command, QKeySequence::StandardKey keys)
    {
        if (GetParam() == std::string_view("Keys")) {
            QTest::keySequence(window.focusWidget() ? window.focusWidget() : &window, keys);
        } else {
            QMenu menu;
            Commands::addTo(menu, {command}, nullptr);
            menu.popup({});
            menu.setActiveAction(menu.actions().front());
            QTest::keyClick(&menu, Qt::Key_Return);
            window.activateWindow(); // which menus leave active on a real screen
            EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
        }
        settle();
    }
    void chooseUndo() { choose(Command::Undo, QKeySequence::Undo); }
    void chooseRedo() { choose(Command::Redo, QKeySequence::Redo); }

    /// As a user adds one, with an undo step.
    Item addScript() const
    {
        const auto &script = static_cast<const ElementClass &>(*classNamed("AppleScriptElement"));
        const Item block =
            ActionElement::actionElementWithDictionary(ActionElement::defaultDictionary(script));
        page->doAddChildren({block});
        select({block});
        return block;
    }

    const std::shared_ptr<ElementPage> page = as<ElementPage>(item("p"));
};

} // namespace

INSTANTIATE_TEST_SUITE_P(From, HalfTyped, testing::Values("Menu", "Keys"),
                         [](const auto &way) { return std::string(way.param); });

TEST_P(HalfTyped, UndoTakesBackTheTypingBeforeItsBlockAndRedoBringsBoth)
{
    const Item block = addScript();
    auto &field = control<QPlainTextEdit>("Script Source");
    type(field, "date");
    chooseUndo();
    EXPECT_EQ(field.toPlainText(), "");
    EXPECT_EQ(block->parent(), page);
    chooseRedo();
    EXPECT_EQ(field.toPlainText(), "date");

    chooseUndo();
    chooseUndo();
    EXPECT_FALSE(block->parent());
    chooseRedo();
    chooseRedo();
    EXPECT_EQ(block->parent(), page);
    EXPECT_EQ(valuesOf(block)["Source"], "date");
}

TEST_P(HalfTyped, ADeletedBlockComesBackWithTheScriptThatWasTypedLast)
{
    const Item block = addScript();
    type(control<QPlainTextEdit>("Script Source"), "date");
    QWidget view;
    Commands::offer(&view, {{Command::Delete, [&] { page->doRemoveChildren({block}); }}});
    Commands::perform(Command::Delete, &view);
    settle();
    EXPECT_FALSE(block->parent());
    chooseUndo();
    EXPECT_EQ(block->parent(), page);
    EXPECT_EQ(valuesOf(block)["Source"], "date");
}

TEST_P(HalfTyped, UndoOverATextThatIsRefusedOnlyBringsBackTheOldValue)
{
    const Items both{make("DelayElement", {{"Interval", 4}}), make("DelayElement", {{"Interval", 4}})};
    const Item exchange = make("NumberExchangeElement", {{"ExchangeDict", QVariantMap{{"5", 50}}}});
    for (const Items &selection : {Items{both[0]}, both, Items{exchange}}) {
        undoManager->removeAllActions();
        undoManager->setClean();
        select(selection);
        QLineEdit *field = findNamed<QLineEdit>(window, "Duration");
        if (!field) {
            auto &table = control<QTreeWidget>("Exchanges");
            table.editItem(table.topLevelItem(0), 1);
            field = table.findChild<QLineEdit *>();
        }
        type(*field, "1/2");
        EXPECT_FALSE(undoManager->canUndo() || undoManager->dirty());
        page->doDisable();
        settle();
        QTest::keyClicks(field, "3");
        chooseUndo();
        EXPECT_FALSE(page->isEnabled()) << "which was changed before";
        if (selection != Items{exchange}) {
            EXPECT_EQ(field->text(), "4");
        }
        chooseUndo();
        EXPECT_TRUE(page->isEnabled());
    }
}

TEST_P(HalfTyped, UndoInATableTakesBackOneEntryAfterTheOther)
{
    const struct {
        Item block;
        const char *table;
        int column;
    } cases[] = {{make("NumberExchangeElement", {{"ExchangeDict", QVariantMap{{"0", 1}}}}), "Exchanges", 1},
                 {make("ValueSelectorElement"), "Values", 0}};
    static_cast<ValueSelectorElement &>(*cases[1].block).doAddIndexArray({1, 1000}); // too many for boxes
    for (const auto &[block, name, column] : cases) {
        undoManager->removeAllActions();
        undoManager->setClean();
        select({block});
        auto &table = control<QTreeWidget>(name);
        const auto typeIntoFirst = [&](const char *text) -> QLineEdit & {
            table.editItem(table.topLevelItem(0), column);
            QLineEdit &field = *table.findChildren<QLineEdit *>().last();
            type(field, text);
            return field;
        };
        for (const char *text : {"5", "7"}) {
            QTest::keyClick(&typeIntoFirst(text), Qt::Key_Return);
            QApplication::processEvents(); // the cell is taken in after the key
            settle();
        }
        typeIntoFirst("9");
        for (const char *left : {"7", "5", "1"}) {
            chooseUndo();
            EXPECT_EQ(table.topLevelItem(0)->text(column), left) << name;
        }
        EXPECT_FALSE(undoManager->dirty());
    }
}
