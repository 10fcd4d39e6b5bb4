#include "Platform/Linux/ServiceLayout.h"

#include <systemd/sd-bus.h>

namespace Platform
{

ServiceLayout::ServiceLayout(const Service &service, std::function<void()> changed)
    : DesktopLayout(std::move(changed)), service_(service), bus_(::sd_bus_open_user)
{
    if (!bus_.get())
        return;
    const auto changeHandler = [](sd_bus_message *, void *self, sd_bus_error *) {
        static_cast<ServiceLayout *>(self)->ask();
        return 0;
    };
    ::sd_bus_match_signal_async(bus_.get(), nullptr, service_.name, service_.path, service_.interface,
                                nullptr, changeHandler, nullptr, this);
    const auto serviceHandler = [](sd_bus_message *message, void *self, sd_bus_error *) {
        static_cast<ServiceLayout *>(self)->followService(message);
        return 0;
    };
    const QByteArray match = QByteArray("type='signal',sender='org.freedesktop.DBus',"
                                        "member='NameOwnerChanged',arg0='") +
                             service_.name + '\'';
    ::sd_bus_add_match_async(bus_.get(), nullptr, match.constData(), serviceHandler, nullptr, this);
    ask();
}

/// Signals may come faster than answers. However many there are, one more round of questions is enough.
void ServiceLayout::ask()
{
    mustAskAgain_ = answersToCome_ > 0;
    if (mustAskAgain_)
        return;
    const auto answerHandler = [](sd_bus_message *answer, void *self, sd_bus_error *) {
        static_cast<ServiceLayout *>(self)->answer(answer);
        return 0;
    };
    for (const char *question : service_.questions)
        answersToCome_ += ::sd_bus_call_method_async(bus_.get(), nullptr, service_.name, service_.path,
                                                     service_.interface, question, answerHandler, this,
                                                     service_.subject ? "as" : "", 1, service_.subject) >= 0;
}

void ServiceLayout::answer(sd_bus_message *answer)
{
    const bool isError = ::sd_bus_message_is_method_error(answer, nullptr);
    if (const QVariant value = isError ? QVariant() : Bus::next(answer); value.isValid())
        read(value);
    --answersToCome_;
    if (answersToCome_ == 0 && mustAskAgain_)
        ask();
}

void ServiceLayout::followService(sd_bus_message *message)
{
    const char *name = nullptr, *previousOwner = nullptr, *owner = nullptr;
    if (::sd_bus_message_read(message, "sss", &name, &previousOwner, &owner) < 0)
        return;
    if (*owner)
        ask();
    else
        read({});
}

} // namespace Platform
