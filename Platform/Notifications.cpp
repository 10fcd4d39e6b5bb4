#include "Platform/Notifications.h"

#include <QVarLengthArray>

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

namespace Platform
{

struct Observation {
    Topic &topic;
    const Object *sender; ///< null for any
    quint64 number;       ///< in the order of registration
    Observations::Handler handler;
    /// Never asked for the sender: it keeps the sender's address from being given to a new object.
    std::weak_ptr<const Object> addressHolder;
    std::atomic<bool> isDropped = false;
};

/// All that is observed under one name.
struct Topic {
    using Key = std::pair<const Object *, quint64>; ///< sender and number of the observation
    QString text;
    std::map<Key, std::shared_ptr<Observation>> observations;
    std::atomic<size_t> count = 0; ///< of the observations, for a look without the lock
};

namespace
{

/// Never destroyed, since shared objects that live until the process ends still have observations then.
struct Center {
    std::mutex mutex;
    std::map<QByteArray, Topic> topics;
    Topic anyName;
    quint64 lastNumber = 0;
};

Center &center()
{
    static Center &only = *new Center;
    return only;
}

using Observers = QVarLengthArray<std::shared_ptr<Observation>, 16>;

void collect(const Topic &topic, const Object *sender, Observers &observers)
{
    for (auto next = topic.observations.lower_bound({sender, 0});
         next != topic.observations.end() && next->first.first == sender; ++next)
        observers.append(next->second);
}

Observers observersOf(const Topic &name, const Object *sender)
{
    Observers observers;
    const std::lock_guard lock(center().mutex);
    for (const Topic *topic : {&name, &std::as_const(center().anyName)}) {
        collect(*topic, nullptr, observers);
        if (sender)
            collect(*topic, sender, observers);
    }
    std::sort(observers.begin(), observers.end(),
              [](const auto &one, const auto &other) { return one->number < other->number; });
    return observers;
}

} // namespace

NotificationName::NotificationName(const char *text)
{
    const std::lock_guard lock(center().mutex);
    topic_ = &center().topics[text];
    topic_->text = QString::fromUtf8(text);
}

QString NotificationName::text() const { return topic_->text; }

void post(const NotificationName &name, Object *sender, const QVariantMap &info)
{
    if (name.topic_->count == 0 && center().anyName.count == 0)
        return;
    const Notification notification{name, sender, info};
    for (const auto &observer : observersOf(*name.topic_, sender)) {
        if (!observer->isDropped)
            observer->handler(notification);
    }
}

void Observations::observe(const NotificationName &name, Handler handler)
{
    add(*name.topic_, nullptr, std::move(handler));
}

void Observations::observe(const NotificationName &name, const Object *sender, Handler handler)
{
    add(*name.topic_, sender, std::move(handler));
}

void Observations::observeAll(const Object *sender, Handler handler)
{
    add(center().anyName, sender, std::move(handler));
}

void Observations::add(Topic &topic, const Object *sender, Handler handler)
{
    const std::lock_guard lock(center().mutex);
    const quint64 number = ++center().lastNumber;
    const auto holder = sender ? sender->weak_from_this() : std::weak_ptr<const Object>();
    observations_.emplace_back(new Observation{topic, sender, number, std::move(handler), holder});
    topic.observations[{sender, number}] = observations_.back();
    ++topic.count;
}

template <class Condition>
void Observations::dropIf(Condition condition)
{
    const auto firstDropped = std::stable_partition(observations_.begin(), observations_.end(),
                                                    [&](const auto &one) { return !condition(*one); });
    // Handlers may own what has observations too, so they go when the lock is open again.
    const std::vector dropped(firstDropped, observations_.end());
    observations_.erase(firstDropped, observations_.end());
    const std::lock_guard lock(center().mutex);
    for (const auto &observation : dropped) {
        observation->isDropped = true;
        observation->topic.observations.erase({observation->sender, observation->number});
        --observation->topic.count;
    }
}

void Observations::drop(const NotificationName &name, const Object *sender)
{
    dropIf([&](const Observation &one) {
        return &one.topic == name.topic_ && (!sender || one.sender == sender);
    });
}

void Observations::clear()
{
    dropIf([](const Observation &) { return true; });
}

} // namespace Platform
