#pragma once

#include <QSocketNotifier>
#include <QVariant>

#include <chrono>
#include <functional>
#include <list>
#include <memory>

struct sd_bus;
struct sd_bus_message;

namespace Platform
{

/// A connection to a message bus. What others send is handled on the main loop.
class Bus
{
public:
    explicit Bus(int (*open)(sd_bus **));
    ~Bus();
    Bus(const Bus &) = delete;
    Bus &operator=(const Bus &) = delete;

    /// Null where there is no such bus.
    sd_bus *get() const { return bus_; }
    /// Handles a message that has come, and sends what is left of our own. Further ones wait for the next
    /// turn of the main loop: whoever sends without end must not keep a key waiting.
    void process();
    /// For threads that may wait: the same until the function says that it's enough, or the time is over.
    void processUntil(const std::function<bool()> &isEnough, std::chrono::milliseconds longest);

    /// Calls the function with the address of the program that offers the service when another one does, and
    /// with an empty one when none does any more.
    void followService(const char *name, std::function<void(const QByteArray &address)> changed);

    /// False when the user's bus is there, but says nothing for some seconds.
    static bool isUsersAwake();

    /// The next value of a message. Structures are lists like arrays. Nothing after the last value, and where
    /// the message is malformed or longer than any that we ask for.
    static QVariant next(sd_bus_message *message);

private:
    sd_bus *bus_ = nullptr;
    std::unique_ptr<QSocketNotifier> canRead_;
    std::unique_ptr<QSocketNotifier> canWrite_;
    std::list<std::function<void(const QByteArray &)>> followers_;
};

} // namespace Platform
