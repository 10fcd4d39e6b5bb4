#include "Support/Programming.h"

#include "Basics/CorvaneUndoManager.h"
#include "Programming/Wiring/ConnectionController.h"

#include <gtest/gtest.h>

namespace
{

TEST(Modifier, GatesBlocks)
{
    const struct {
        bool usesIncorrectValue, updatesOnChange;
        const char *outputs; ///< while the modifier is OFF, ON, OFF, and after the block's own next event
    } cases[] = {{false, true, "0111"}, {true, true, "7177"}, {false, false, "0000"}, {true, false, "7777"}};
    for (const auto &each : cases) {
        const auto programming = Programming({{"shift", "TestSource"},
                                              {"modifier", "Modifier", {{"Name", "Shift"}, {"Scope", 2}}},
                                              {"gated",
                                               "TestGated",
                                               {{"UseIncorrectModifierValue", each.usesIncorrectValue},
                                                {"IncorrectModifierValue", 7},
                                                {"UpdateOnModifierChange", each.updatesOnChange}}}},
                                             {"shift>modifier"});
        programming.block<ModifierElement>("modifier")
            .doActivateIdentifier(programming.block("gated").identifier(), ModifierElement::RequiredOn);
        programming.block<TestGatedElement>("gated").next = 1;
        const auto event = [&] {
            programming.block("gated").requestPageUpdates();
            RootGroup::defaultRootGroup()->pageController()->updatePages();
        };
        event();
        QString outputs = QString::number(programming.output("gated"));
        for (const int value : {1, 0}) {
            programming.send("shift", value);
            outputs += QString::number(programming.output("gated"));
        }
        event();
        outputs += QString::number(programming.output("gated"));
        EXPECT_EQ(outputs, each.outputs);
    }
}

/// A page where "Shift" must be ON for one block and OFF for another, and a second page.
class ModifierEditingTest : public testing::Test
{
protected:
    ModifierEditingTest()
    {
        root->buildPages({document.page({{"shift", "TestSource"},
                                         {"modifier",
                                          "Modifier",
                                          {{"Name", "Shift"},
                                           {"Active When True", QVariantList{document.identifier("on")}},
                                           {"Active When False", QVariantList{document.identifier("off")}}}},
                                         {"on", "TestGated"},
                                         {"off", "TestGated"}},
                                        {"shift>modifier"}),
                          document.page({{"elsewhere", "TestGated"}})});
        root->enable();
        undo->removeAllActions();
        undo->clearLastTargetAndSelector();
    }
    ~ModifierEditingTest() override { root->removeAllChildren(); }

    ElementPage &page(size_t index) const { return static_cast<ElementPage &>(*root->children()[index]); }
    std::vector<std::shared_ptr<ActionElement>> blocks(const QStringList &names) const
    {
        std::vector<std::shared_ptr<ActionElement>> found;
        for (const QString &name : names)
            found.push_back(shared(&document.block(name)));
        return found;
    }
    /// Copies blocks to the page, and answers the copies.
    std::vector<std::shared_ptr<ActionElement>> paste(const QStringList &names, ElementPage &target) const
    {
        const QVariantMap copied = page(0).dictRepresentationContainingChildren(blocks(names));
        const auto scratchPage = std::make_shared<ElementPage>();
        scratchPage->buildChildren(copied);
        scratchPage->hierarchyDidChange();
        target.pastePage(*scratchPage);
        const auto all = target.elements();
        return {all.end() - names.size(), all.end()};
    }
    static QStringList requirementsOf(const ActionElement &element)
    {
        QStringList requirements;
        for (const auto requirement : {ModifierElement::RequiredOn, ModifierElement::RequiredOff})
            for (const auto &each :
                 static_cast<const ModifiedActionElement &>(element).requiredModifiers(requirement))
                requirements
                    << QString("%1 %2").arg(each->name()).arg(requirement == ModifierElement::RequiredOn);
        return requirements;
    }

    const std::shared_ptr<RootGroup> root = RootGroup::defaultRootGroup();
    const std::shared_ptr<CorvaneUndoManager> undo = CorvaneUndoManager::currentUndoManager();
    TestDocument document;
};

TEST_F(ModifierEditingTest, CopiesAreGatedLikeTheirOriginals)
{
    const auto &modifier = document.block<ModifierElement>("modifier");
    // The modifier alone: its blocks stay with the original.
    const auto copy = paste({"modifier"}, page(0));
    EXPECT_EQ(static_cast<ModifierElement &>(*copy[0]).activeStateOfElements(blocks({"on", "off"})), 1);
    EXPECT_EQ(requirementsOf(document.block("on")), QStringList("Shift 1"));

    // A gated block alone: the modifier gates the copy too.
    const auto gated = paste({"off"}, page(0));
    EXPECT_EQ(requirementsOf(*gated[0]), QStringList("Shift 0"));
    EXPECT_TRUE(modifier.activates(*gated[0], ModifierElement::RequiredOff));

    // Both: the copy gates the copy.
    const auto both = paste({"shift", "modifier", "on"}, page(1));
    const auto &copiedModifier = static_cast<ModifierElement &>(*both[1]);
    EXPECT_EQ(requirementsOf(*both[2]), QStringList("Shift 1"));
    EXPECT_TRUE(copiedModifier.activates(*both[2], ModifierElement::RequiredOn));
    EXPECT_FALSE(modifier.activates(*both[2], ModifierElement::RequiredOn));
    EXPECT_EQ(&copiedModifier.connections().inputAtIndex(0)->outputConnection()->element(), both[0].get());
    EXPECT_FALSE(both[1]->pasted());
}

TEST_F(ModifierEditingTest, CopiedPagesLeaveTheOriginalsAlone)
{
    document.block<ModifierElement>("modifier")
        .doActivateIdentifier(document.block("elsewhere").identifier(), ModifierElement::RequiredOn);
    const QVariantMap original = page(0).dictRepresentation();
    for (const size_t place : {2, 0}) { // behind the original, and before it
        IdentifierMap newIdentifiers;
        const auto pasted = RootGroup::pastedChildrenFromArray({original}, true, &newIdentifiers);
        root->doAddChildren(pasted, place);
        pasted[0]->setPasted(false);
        root->doAddChildren({std::make_shared<ElementPage>()}); // binds all modifiers anew

        const auto &copy = static_cast<ModifierElement &>(*page(place).elements()[1]);
        EXPECT_EQ(copy.identifier(), newIdentifiers.value(document.block("modifier").identifier()));
        EXPECT_EQ(copy.activeStateOfElements({page(place).elements()[2]}), 2);
        EXPECT_EQ(copy.activeStateOfElements(blocks({"on", "off", "elsewhere"})), 1);
    }
}

TEST_F(ModifierEditingTest, CopiedBlocksKeepAllTheirModifiers)
{
    paste({"modifier"}, page(0));
    static_cast<ModifierElement &>(*page(0).elements().back())
        .doActivateIdentifier(document.block("on").identifier(), ModifierElement::RequiredOn);
    EXPECT_EQ(requirementsOf(document.block("on")), QStringList({"Shift 1", "Shift 1"}));
    root->doAddChildren(RootGroup::pastedChildrenFromArray({page(0).dictRepresentation()}, true, nullptr));
    EXPECT_EQ(requirementsOf(*page(2).elements()[2]), QStringList({"Shift 1", "Shift 1"}));
}

TEST_F(ModifierEditingTest, UndoBringsDeletedBlocksBackAsTheyWere)
{
    const QVariantMap before = page(0).dictRepresentation();
    undo->endTurn();
    page(0).doRemoveChildren({shared(&document.block("on")), shared(&document.block("shift"))});
    undo->endTurn();
    const QVariantMap modifier = document.block("modifier").dictRepresentation();
    EXPECT_FALSE(modifier.contains("Active When True"));
    EXPECT_TRUE(modifier.contains("Active When False"));
    EXPECT_TRUE(page(0).dictRepresentation().value("Connections").toMap().isEmpty());
    page(0).doRemoveChildren({shared(&document.block("modifier"))});
    undo->endTurn();
    EXPECT_EQ(requirementsOf(document.block("off")), QStringList());

    undo->undo();
    EXPECT_EQ(requirementsOf(document.block("off")), QStringList("Shift 0"));
    undo->undo();
    EXPECT_EQ(page(0).dictRepresentation(), before);
    EXPECT_EQ(requirementsOf(document.block("on")), QStringList("Shift 1"));
    document.send("shift", 1);
    EXPECT_EQ(document.block<ModifierElement>("modifier").value(), 1);
    undo->redo();
    EXPECT_FALSE(document.hasBlock("on"));
}

TEST_F(ModifierEditingTest, OffersModifiersWhereTheirScopeReaches)
{
    const auto &elsewhere = document.block("elsewhere");
    auto &modifier = document.block("modifier");
    modifier.doChange("Scope", ModifierElement::Page);
    EXPECT_TRUE(elsewhere.availableModifiers().empty());
    EXPECT_EQ(document.block("on").availableModifiers().size(), 1u);
    // Without a group in between, its scope is the root's.
    modifier.doChange("Scope", ModifierElement::Group);
    EXPECT_EQ(elsewhere.availableModifiers().size(), 1u);
}

} // namespace
