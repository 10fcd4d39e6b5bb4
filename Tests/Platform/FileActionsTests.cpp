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

TEST_F(FileActionsTest, OfAFileThatTakesLongHoldUpNobody)
{
    auto gone = std::make_unique<FileActions>();
    add(*gone, "gone");
    add(owner, "slow");
    add(owner, "quick");
    gone.reset();
    machine.answer(0);
    machine.answer(2);
    EXPECT_TRUE(done.isEmpty());
    machine.advance(0.1);
    EXPECT_EQ(done, QStringList("quick"));
    machine.advance(59);
    machine.answer(1);
    EXPECT_EQ(done, QStringList({"quick", "slow"}));
}

TEST_F(FileActionsTest, AreDroppedAfterAMinute)
{
    const LogCapture log;
    add(owner, "first");
    machine.advance(30);
    add(owner, "second");
    machine.advance(31);
    EXPECT_EQ(log.messages().size(), 1);
    machine.answer(0);
    machine.answer(1);
    EXPECT_EQ(done, QStringList("second"));
    machine.advance(60);
    EXPECT_EQ(log.messages().size(), 1);
}

/// One thread for each press would fill the machine.
TEST_F(FileActionsTest, OfOneOwnerWaitInALimitedNumber)
{
    const LogCapture log;
    for (int i = 0; i < 10; ++i)
        add(owner, "slow");
    machine.advance(61);
    add(owner, "slow");
    EXPECT_EQ(machine.readers(), 8);
    FileActions other;
    add(other, "quick");
    machine.answer(8);
    machine.answer(0);
    add(owner, "last");
    machine.answer(9);
    EXPECT_EQ(done, QStringList({"quick", "last"}));
    EXPECT_EQ(log.messages().size(), 2 + 8 + 1);
}

} // namespace
