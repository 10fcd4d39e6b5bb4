#include "Programming/Tree/ElementController.h"
#include "Support/Programming.h"

#include "Platform/Log.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

class ElementControllerTest : public testing::Test
{
protected:
    ElementControllerTest()
    {
        for (const auto *name : {&ElementControllerDidRegisterElementNotification,
                                 &ElementControllerDidUnregisterElementNotification})
            observations.observe(*name, [this](const Notification &) { ++notifications; });
    }

    TestDocument document;
    Observations observations;
    int notifications = 0;
};

TEST_F(ElementControllerTest, KeepsNoTreeAlive)
{
    auto root = std::make_shared<RootGroup>();
    root->buildPages({TestDocument::group(
        {document.page({{"key", "TestSource"},
                        {"delay", "Delay"},
                        {"gated", "TestGated"},
                        {"modifier",
                         "Modifier",
                         {{"Name", "M"}, {"Active When True", QVariantList{document.identifier("gated")}}}}},
                       {"key>delay", "delay>modifier"})})});
    auto page = root->allDescendantsOfKind<ElementPage>().front();
    const std::weak_ptr<CorvaneElement> elements[] = {root, page, page->children()[1], page->children()[3]};
    page.reset();
    root.reset();
    for (const auto &element : elements)
        EXPECT_TRUE(element.expired());
}

TEST_F(ElementControllerTest, FindsElementsUnderTheirNewIdentifiers)
{
    const auto root = std::make_shared<RootGroup>();
    root->buildPages({document.page({{"key", "TestSource"}, {"not", "NOT"}}, {"key>not"}, {{"Title", "A"}})});
    const auto page = as<ElementPage>(root->children()[0]);
    const auto blocks = page->elements();
    const quint64 before = blocks[0]->identifier();
    ElementController &controller = *root->currentElementController();
    notifications = 0;
    const IdentifierMap newIdentifiers = controller.resetElementIdentifiers(true);
    EXPECT_EQ(notifications, 0);
    EXPECT_EQ(newIdentifiers.size(), 4) << "the root, the page and the blocks";
    EXPECT_EQ(newIdentifiers.value(before), blocks[0]->identifier());
    EXPECT_EQ(controller.elementForIdentifier(before, true), nullptr);
    EXPECT_EQ(controller.elementForIdentifier(blocks[0]->identifier(), false), blocks[0]);
    EXPECT_LT(blocks[0]->identifier(), blocks[1]->identifier());
    const QVariantMap wires = page->dictRepresentation().value("Connections").toMap();
    EXPECT_EQ(wires.value(QString::number(blocks[1]->identifier() + 0x80)),
              QString::number(blocks[0]->identifier()));

    LogCapture log;
    EXPECT_EQ(controller.elementForIdentifier(0, false), nullptr);
    EXPECT_EQ(controller.elementForIdentifier(7, false), nullptr);
    EXPECT_EQ(log.messages(), QStringList("failed to find element:7"));
    EXPECT_EQ(ElementController::identifierNumbersForElements({page, nullptr}),
              (QVariantList{page->identifier(), quint64(0)}));
}

TEST_F(ElementControllerTest, KeepsTheFirstOfTwoWithTheSameIdentifier)
{
    const auto root = std::make_shared<RootGroup>();
    ElementController &controller = *root->currentElementController();
    const auto first = std::make_shared<ElementPage>();
    const auto second = std::make_shared<ElementPage>();
    second->setIdentifier(first->identifier());
    controller.registerElement(*first);
    controller.registerElement(*first);
    EXPECT_EQ(notifications, 1);
    LogCapture log;
    controller.registerElement(*second);
    EXPECT_EQ(log.messages().size(), 1);
    EXPECT_EQ(notifications, 1);
    EXPECT_EQ(controller.elementForIdentifier(first->identifier(), true), first);
}

} // namespace
