#include "Platform/Notifications.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

const NotificationName changed("Changed");
const NotificationName removed("Removed");

class NotificationTest : public testing::Test
{
protected:
    /// A handler that notes that it was called.
    Observations::Handler note(const char *who)
    {
        return [this, who](const Notification &) { calls.push_back(who); };
    }

    std::vector<std::string> callsOf(const NotificationName &name, Object *sender = nullptr)
    {
        calls.clear();
        post(name, sender);
        return calls;
    }

    std::shared_ptr<Object> one = std::make_shared<Object>();
    std::shared_ptr<Object> other = std::make_shared<Object>();
    Observations observations;
    std::vector<std::string> calls;
};

TEST_F(NotificationTest, ReachesThoseWhoAskedForNameAndSenderInTheOrderOfRegistration)
{
    observations.observeAll(one.get(), note("all of one"));
    observations.observe(changed, one.get(), note("changed by one"));
    observations.observe(changed, note("changed"));
    observations.observe(NotificationName("Changed"), other.get(), note("changed by other"));
    observations.observeAll(nullptr, note("everything"));

    EXPECT_THAT(callsOf(changed, one.get()),
                ElementsAre("all of one", "changed by one", "changed", "everything"));
    EXPECT_THAT(callsOf(changed, other.get()), ElementsAre("changed", "changed by other", "everything"));
    EXPECT_THAT(callsOf(changed), ElementsAre("changed", "everything"));
    EXPECT_THAT(callsOf(removed, one.get()), ElementsAre("all of one", "everything"));
}

TEST_F(NotificationTest, CarriesNameSenderAndInfo)
{
    observations.observe(changed, [&](const Notification &notification) {
        EXPECT_EQ(notification.name, changed);
        EXPECT_EQ(notification.name.text(), "Changed");
        EXPECT_EQ(notification.sender, one.get());
        calls.push_back(notification.info["Key"].toString().toStdString());
    });
    post(changed, one.get(), {{"Key", "value"}});
    EXPECT_THAT(calls, ElementsAre("value"));
}

TEST_F(NotificationTest, DropsByNameByNameAndSenderOrAll)
{
    observations.observe(changed, one.get(), note("changed by one"));
    observations.observe(changed, other.get(), note("changed by other"));
    observations.observe(removed, one.get(), note("removed"));

    observations.drop(changed, one.get());
    EXPECT_THAT(callsOf(changed, one.get()), IsEmpty());
    EXPECT_THAT(callsOf(changed, other.get()), ElementsAre("changed by other"));
    observations.drop(changed);
    EXPECT_THAT(callsOf(changed, other.get()), IsEmpty());
    EXPECT_THAT(callsOf(removed, one.get()), ElementsAre("removed"));
    observations.clear();
    EXPECT_THAT(callsOf(removed, one.get()), IsEmpty());
}

TEST_F(NotificationTest, ObserversComeAndGoDuringADelivery)
{
    auto dying = std::make_unique<Observations>();
    Observations late;
    observations.observe(changed, [&](const Notification &) {
        calls.push_back("first");
        dying.reset();
        late.observe(changed, note("late"));
        observations.clear(); // also ends the handler that runs
    });
    observations.observe(changed, note("dropped"));
    dying->observe(changed, note("dead"));

    EXPECT_THAT(callsOf(changed), ElementsAre("first"));
    EXPECT_THAT(callsOf(changed), ElementsAre("late"));
}

TEST_F(NotificationTest, AHandlerMayOwnAnotherObserver)
{
    auto owned = std::make_shared<Observations>();
    owned->observe(changed, note("owned"));
    observations.observe(changed, [owned = std::move(owned)](const Notification &) {});
    observations.clear();
    EXPECT_THAT(callsOf(changed), IsEmpty());
}

TEST_F(NotificationTest, ANewObjectIsNotTakenForADeadSender)
{
    observations.observe(changed, one.get(), note("changed by one"));
    one.reset();
    std::vector<std::shared_ptr<Object>> newcomers;
    for (int i = 0; i < 1000; ++i) {
        newcomers.push_back(std::make_shared<Object>());
        post(changed, newcomers.back().get());
    }
    EXPECT_THAT(calls, IsEmpty());
}

} // namespace
