#include "Basics/PropertyHolder.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/Log.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// A range and a value in it. Another unit resets both, another range keeps the value within it.
class RangeHolder : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    QString state() const { return QString("%1 %2 of %3").arg(unit_).arg(value_).arg(highest_); }

private:
    static const Setting settings[];
    void settingChanged(const Setting &setting) override
    {
        if (setting.key == "Unit")
            highest_ = value_ = 10;
        value_ = std::min(value_, highest_);
    }

    QString unit_ = "cm";
    qint32 highest_ = 10;
    qint32 value_ = 10;
};
const Setting RangeHolder::settings[] = {
    {.key = "Unit", .field = &RangeHolder::unit_},
    {.key = "Highest", .field = &RangeHolder::highest_},
    {.key = "A Value", .field = &RangeHolder::value_},
};
const HolderClass RangeHolder::classObject{"RangeHolder", &PropertyHolder::classObject, nullptr, settings};

TEST(PropertyHolder, RestoresSettingsThatResetEachOther)
{
    const auto holder = std::make_shared<RangeHolder>();
    const auto undo = CorvaneUndoManager::currentUndoManager();
    const auto edit = [&](const char *key, const QVariant &value) {
        undo->endTurn();
        undo->clearLastTargetAndSelector();
        return holder->doChange(key, value);
    };
    EXPECT_TRUE(edit("Highest", 50));
    EXPECT_TRUE(edit("A Value", 42));
    EXPECT_TRUE(edit("Unit", "inch"));
    EXPECT_EQ(holder->state(), "inch 10 of 10");
    undo->undo();
    EXPECT_EQ(holder->state(), "cm 42 of 50");
    undo->redo();
    EXPECT_EQ(holder->state(), "inch 10 of 10");
    undo->undo();

    // Edits in a row are one step, and those that change nothing are none.
    edit("A Value", 1);
    holder->doChange("A Value", 2);
    holder->doChange("Highest", 3);
    EXPECT_FALSE(edit("A Value", 2));
    EXPECT_FALSE(edit("Colour", 2));
    undo->undo();
    EXPECT_EQ(holder->state(), "cm 42 of 50");
}

TEST(PropertyHolder, TellsWhatObjectsHaveInCommon)
{
    const auto one = std::make_shared<RangeHolder>();
    const auto other = std::make_shared<RangeHolder>();
    other->setProperty(5, "A Value");
    EXPECT_EQ(PropertyHolder::commonPropertiesOfObjects({one, other}),
              (QVariantMap{{"Unit", "cm"}, {"Highest", 10}}));
    LogCapture log;
    EXPECT_TRUE(PropertyHolder::commonPropertiesOfObjects({}).isEmpty());
    EXPECT_EQ(log.messages(), QStringList("firstObject is nil"));
}

} // namespace
