#pragma once

#include "Platform/Object.h"

#include <QVariant>

#include <functional>
#include <memory>
#include <vector>

namespace Platform
{

struct Topic;
struct Observation;

/// A notification's name. Made once, as a constant beside the class that posts it; comparing names is cheap.
class NotificationName
{
public:
    explicit NotificationName(const char *text);
    QString text() const;
    bool operator==(const NotificationName &other) const = default;

private:
    friend class Observations;
    friend void post(const NotificationName &name, Object *sender, const QVariantMap &info);
    Topic *topic_; ///< the same for equal texts
};

struct Notification {
    NotificationName name;
    Object *sender;   ///< may be null
    QVariantMap info; ///< objects are held as std::shared_ptr of their class
};

/// Delivers at once, on the poster's thread, in the order of registration. Observers may come and go during a
/// delivery: one that went is no longer called, one that came waits for the next notification. From any
/// thread.
void post(const NotificationName &name, Object *sender = nullptr, const QVariantMap &info = {});

/// What one observer listens to. A member of the observer: when it goes, all its registrations go.
class Observations
{
public:
    using Handler = std::function<void(const Notification &)>;

    Observations() = default;
    ~Observations() { clear(); }
    Observations(const Observations &) = delete;
    Observations &operator=(const Observations &) = delete;

    /// Notifications of that name from any sender, or from one.
    void observe(const NotificationName &name, Handler handler);
    void observe(const NotificationName &name, const Object *sender, Handler handler);
    /// Notifications of any name from one sender, or with null from any.
    void observeAll(const Object *sender, Handler handler);

    /// Drops the registrations for the name, or for the name from that sender.
    void drop(const NotificationName &name, const Object *sender = nullptr);
    void clear();

private:
    void add(Topic &topic, const Object *sender, Handler handler);
    template <class Condition>
    void dropIf(Condition condition);

    std::vector<std::shared_ptr<Observation>> observations_;
};

} // namespace Platform
