#pragma once

#include "Platform/Linux/Bus.h"
#include "Platform/Linux/DesktopLayout.h"

namespace Platform
{

/// For desktops where an object on the user's bus tells.
class ServiceLayout : public DesktopLayout
{
protected:
    struct Service {
        const char *name;
        const char *path;
        const char *interface;
        std::vector<const char *> questions; ///< methods that tell how things stand
        const char *subject = nullptr;       ///< what they are asked about
    };

    /// Asks at first, after each signal of the object, and when the service has come.
    ServiceLayout(const Service &service, std::function<void()> changed);
    /// Gets each answer, and an invalid one when the service has gone.
    virtual void read(const QVariant &answer) = 0;

private:
    void ask();
    void answer(sd_bus_message *answer);
    void followService(sd_bus_message *message);

    const Service service_;
    Bus bus_;
    int answersToCome_ = 0;
    bool mustAskAgain_ = false;
};

} // namespace Platform
