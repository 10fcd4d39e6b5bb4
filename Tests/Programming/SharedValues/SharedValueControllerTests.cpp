#include "Programming/SharedValues/SharedValueController.h"

#include "Basics/CorvaneUndoManager.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

QVariantMap definition(quint64 identifier, const char *name)
{
    return {{"Identifier", identifier}, {"Name", name}};
}

std::shared_ptr<SharedValueController> controllerWith(const QVariantList &definitions)
{
    const auto controller = std::make_shared<SharedValueController>();
    return controller->initWithDictionary({{"ValueDefinitions", definitions}}) ? controller : nullptr;
}

TEST(SharedValues, TellWhoWatchesThem)
{
    const auto controller = controllerWith({definition(1, "Seat")});
    QStringList heard;
    SharedValue::Observation second;
    const auto first = controller->addValueChangeObserver(
        1, [&](quint64, qint32 oldValue, qint32 value, const void *context) {
            heard << QString("%1>%2%3").arg(oldValue).arg(value).arg(context ? " own" : "");
            second.reset();
        });
    second = controller->addValueChangeObserver(1, [&](auto...) { heard << "second"; });
    EXPECT_EQ(controller->addValueChangeObserver(9, [](auto...) {}), nullptr);
    EXPECT_EQ(controller->valueChangeObserverCount(1), 2u);
    controller->setElementValue(5, 1, nullptr);
    controller->setElementValue(5, 1, controller.get());
    EXPECT_EQ(heard, (QStringList{"0>5", "second", "5>5 own"}));
}

TEST(SharedValues, AreWrittenWhenSomethingWatchesThem)
{
    const auto controller =
        controllerWith({definition(3, "Fader 10"), definition(2, "fader 9"), definition(1, "Fader 10")});
    EXPECT_EQ(controller->sortedIdentifiers(), (std::vector<quint64>{2, 1, 3}));
    EXPECT_EQ(controller->dictionaryRepresentation(), (QVariantMap{{"Type", "SharedValueType"}}));
    const std::vector observations = {controller->addValueChangeObserver(2, [](auto...) {}),
                                      controller->addValueChangeObserver(3, [](auto...) {})};
    const auto written = [&](const std::optional<std::set<quint64>> &identifiers) {
        return controller->dictionaryRepresentation(identifiers).value("ValueDefinitions").toList();
    };
    EXPECT_EQ(written({}), (QVariantList{definition(3, "Fader 10"), definition(2, "fader 9")}));
    EXPECT_EQ(written({{1, 2}}), (QVariantList{definition(2, "fader 9")}));

    Observations resets;
    QVariantMap newIdentifiers;
    resets.observe(SharedValueControllerIdentifiersDidResetNotification,
                   [&](const Notification &reset) { newIdentifiers = reset.info; });
    controller->resetSharedValueIdentifiers();
    EXPECT_EQ(controller->nameForIdentifier(newIdentifiers.value("2").toULongLong()), "fader 9");
    EXPECT_EQ(controller->sortedIdentifiers().front(), newIdentifiers.value("2").toULongLong());
}

TEST(SharedValues, ReadWhatTheyCan)
{
    EXPECT_FALSE(controllerWith({definition(1, "A"), 5}));
    EXPECT_EQ(controllerWith({definition(1, "A"), QVariantMap{{"Name", "B"}}})->sharedValues().size(), 1u);
    const auto controller = controllerWith({definition(1, "A")});
    controller->importSharedValues(
        {{"ValueDefinitions", QVariantList{definition(2, "B"), definition(1, "C"), definition(3, "D")}}});
    EXPECT_EQ(controller->sharedValues().size(), 2u) << "up to the first that is there already";
}

TEST(SharedValues, CanBeEditedAndUndone)
{
    const auto controller = std::make_shared<SharedValueController>();
    const auto undo = CorvaneUndoManager::currentUndoManager();
    int changes = 0;
    Observations observations;
    observations.observe(SharedValueControllerValuesDidChangeNotification, controller.get(),
                         [&](const Notification &) { ++changes; });
    const quint64 seat = controller->doAddValueWithName("Seat");
    undo->endTurn();
    undo->clearLastTargetAndSelector();
    controller->doSetName("Chair", seat);
    controller->doSetName("Chair", seat);
    controller->doRemoveValueWithIdentifier(77);
    EXPECT_EQ(changes, 2);
    undo->undo();
    EXPECT_EQ(controller->nameForIdentifier(seat), "Seat");
    undo->undo();
    EXPECT_EQ(controller->sharedValueWithIdentifier(seat), nullptr);
}

} // namespace
