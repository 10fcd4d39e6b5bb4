#pragma once

#include "Platform/Linux/Bus.h"

namespace Platform
{

/// An object on the user's bus that tells how something stands.
class BusService
{
public:
    struct Object {
        const char *service;
        const char *path;
        const char *interface;
        std::vector<const char *> questions; ///< methods that tell
        const char *subject = nullptr;       ///< what they are asked about
    };

    /// Asks at first, after each signal of the object, and when the service has come. The function gets each
    /// answer, and an invalid one for an error and when the service has gone.
    BusService(const Object &object, std::function<void(const QVariant &)> read);

    /// For threads that may wait.
    void waitForAnswers(std::chrono::milliseconds longest);

private:
    void ask();
    void answer(sd_bus_message *answer);

    const Object object_;
    const std::function<void(const QVariant &)> read_;
    Bus bus_;
    int answersToCome_ = 0;
    bool mustAskAgain_ = false;
};

} // namespace Platform
