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

void ServiceLayout::ask()
{
    const auto answerHandler = [](sd_bus_message *answer, void *self, sd_bus_error *) {
        if (!::sd_bus_message_is_method_error(answer, nullptr))
            static_cast<ServiceLayout *>(self)->read(Bus::next(answer));
        return 0;
    };
    for (const char *question : service_.questions)
        ::sd_bus_call_method_async(bus_.get(), nullptr, service_.name, service_.path, service_.interface,
                                   question, answerHandler, this, service_.subject ? "as" : "", 1,
                                   service_.subject);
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
