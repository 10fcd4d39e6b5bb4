#include "Platform/Linux/BusService.h"

#include <systemd/sd-bus.h>

namespace Platform
{

BusService::BusService(const Object &object, std::function<void(const QVariant &)> read)
    : object_(object), read_(std::move(read)), bus_(::sd_bus_open_user)
{
    if (!bus_.get())
        return;
    const auto changeHandler = [](sd_bus_message *, void *self, sd_bus_error *) {
        static_cast<BusService *>(self)->ask();
        return 0;
    };
    ::sd_bus_match_signal_async(bus_.get(), nullptr, object_.service, object_.path, object_.interface,
                                nullptr, changeHandler, nullptr, this);
    bus_.followService(object_.service, [this](const QByteArray &address) {
        if (address.isEmpty())
            read_({});
        else
            ask();
    });
    ask();
}

void BusService::waitForAnswers(std::chrono::milliseconds longest)
{
    bus_.processUntil([this] { return answersToCome_ == 0; }, longest);
}

/// Signals may come faster than answers. However many there are, one more round of questions is enough.
void BusService::ask()
{
    mustAskAgain_ = answersToCome_ > 0;
    if (mustAskAgain_)
        return;
    const auto answerHandler = [](sd_bus_message *answer, void *self, sd_bus_error *) {
        static_cast<BusService *>(self)->answer(answer);
        return 0;
    };
    for (const char *question : object_.questions)
        answersToCome_ += ::sd_bus_call_method_async(bus_.get(), nullptr, object_.service, object_.path,
                                                     object_.interface, question, answerHandler, this,
                                                     object_.subject ? "as" : "", 1, object_.subject) >= 0;
}

void BusService::answer(sd_bus_message *answer)
{
    const bool isError = ::sd_bus_message_is_method_error(answer, nullptr);
    read_(isError ? QVariant() : Bus::next(answer));
    --answersToCome_;
    if (answersToCome_ == 0 && mustAskAgain_)
        ask();
}

} // namespace Platform
