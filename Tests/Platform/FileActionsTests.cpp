#include "Platform/FileActions.h"
#include "Platform/Log.h"
#include "Platform/Simulated/SimulatedMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// Its files answer when the test says so.
class MachineWithSlowFiles : public SimulatedMachine, private Threads
{
public:
    Threads &threads() override { return *this; }

    void answer(size_t reader)
    {
        std::exchange(readers_.at(reader), {})();
        settle();
    }
    size_t readers() const { return readers_.size(); }

private:
    void start(const QString &, std::function<void()> body) override { readers_.push_back(std::move(body)); }
    void raise(Signal &) override {}
    bool wait(Signal &, double) override { return false; }

    std::vector<std::function<void()>> readers_;
};

class FileActionsTest : public testing::Test
{
protected:
    void add(FileActions &actions, const QString &name)
    {
        actions.add([this, name] { return [this, name] { done += name; }; });
    }

    MachineWithSlowFiles machine;
    QStringList done;
    FileActions owner;
};

/// One key may open two addresses.
TEST_F(FileActionsTest, OfSeveralOwnersComeInOrderUnlessOneTakesLong)
{
    FileActions other;
    add(owner, "first");
    add(other, "second");
    machine.answer(1);
    EXPECT_TRUE(done.isEmpty());
    machine.answer(0);
    EXPECT_EQ(done, QStringList({"first", "second"}));
}

TEST_F(FileActionsTest, KeepTheirOrderAndHoldUpNobodyElse)
{
    FileActions other;
    auto gone = std::make_unique<FileActions>();
    add(owner, "slow");
    add(owner, "second");
    add(other, "quick");
    add(*gone, "gone");
    gone.reset();
    EXPECT_TRUE(done.isEmpty());
    machine.answer(2);
    machine.answer(1);
    machine.advance(0.1);
    EXPECT_EQ(done, QStringList("quick"));
    machine.advance(59);
    machine.answer(0);
    machine.answer(3);
    EXPECT_EQ(done, QStringList({"quick", "slow", "second"}));
}

TEST_F(FileActionsTest, AreDroppedAfterAMinute)
{
    const LogCapture log;
    add(owner, "first");
    machine.advance(30);
    add(owner, "second");
    machine.advance(31);
    EXPECT_EQ(log.messages().size(), 1);
    EXPECT_EQ(machine.readers(), 1) << "one thread for each press would fill the machine";
    machine.advance(30);
    add(owner, "third");
    machine.answer(1);
    machine.answer(0);
    EXPECT_EQ(done, QStringList("third"));

    add(owner, "fourth");
    machine.advance(30);
    add(owner, "fifth");
    machine.advance(31);
    machine.answer(2);
    machine.answer(3);
    EXPECT_EQ(done, QStringList({"third", "fifth"}));
}

TEST_F(FileActionsTest, WaitInALimitedNumber)
{
    const LogCapture log;
    std::vector<FileActions> owners(65);
    for (FileActions &each : owners)
        add(each, "one");
    EXPECT_EQ(machine.readers(), 64);
    EXPECT_EQ(log.messages().size(), 1);
    machine.answer(0);
    add(owners.back(), "last");
    machine.advance(1);
    machine.answer(64);
    EXPECT_EQ(done, QStringList({"one", "last"}));
}

TEST_F(FileActionsTest, OfAFileThatHangsLeaveRoomForOthers)
{
    const LogCapture log;
    for (int i = 0; i < 70; ++i)
        add(owner, "slow");
    FileActions other;
    add(other, "quick");
    machine.advance(1);
    machine.answer(1);
    EXPECT_EQ(done, QStringList("quick"));
    EXPECT_EQ(log.messages().size(), 7);
}

} // namespace
