#pragma once

#include "Support/ListeningSocket.h"

#include <systemd/sd-bus.h>

#include <atomic>
#include <string>
#include <thread>

/// A message bus with KDE's service, which says that the second layout is on: German without dead keys.
/// Only that its first list of layouts is what the test makes of it, and signals may come without end.
class RudeBus
{
public:
    struct Manners {
        const char *name;
        const char *signature = nullptr; ///< of the first list; null for a sound one
        std::string contents = {};
        bool hasEndlessSignals = false;
    };

    RudeBus(const QString &path, const Manners &manners) : manners_(manners), listener_(path)
    {
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + path.toUtf8());
        thread_ = std::thread([this] { serve(); });
    }
    ~RudeBus()
    {
        hasEnded_ = true;
        thread_.join();
        ::sd_bus_close_unref(bus_);
    }

private:
    void serve()
    {
        socket_ = listener_.accept();
        ::sd_bus_new(&bus_);
        ::sd_bus_set_fd(bus_, socket_, socket_);
        ::sd_bus_set_server(bus_, true, {});
        const auto answerCall = [](sd_bus_message *call, void *self, sd_bus_error *) {
            static_cast<RudeBus *>(self)->answer(call);
            return 1;
        };
        ::sd_bus_add_filter(bus_, nullptr, answerCall, this);
        ::sd_bus_start(bus_);
        while (!hasEnded_) {
            uint64_t waiting = 0;
            ::sd_bus_get_n_queued_write(bus_, &waiting);
            if (hasIntroducedItself_ && manners_.hasEndlessSignals && waiting == 0)
                tellOfChange();
            if (::sd_bus_process(bus_, nullptr) == 0 && !manners_.hasEndlessSignals)
                ::sd_bus_wait(bus_, 10'000);
        }
    }

    void answer(sd_bus_message *call)
    {
        const std::string method = ::sd_bus_message_get_member(call);
        if (method == "Hello") {
            ::sd_bus_reply_method_return(call, "s", ":1.1");
        } else if (method == "getLayout") {
            ::sd_bus_reply_method_return(call, "u", 1);
        } else if (method != "getLayoutsList") {
            ::sd_bus_reply_method_return(call, "");
        } else if (manners_.signature) {
            answerRudely(call);
            manners_.signature = nullptr;
            tellOfChange();
        } else {
            ::sd_bus_reply_method_return(call, "a(sss)", 2, "us", "", "English (US)", "de", "",
                                         "German (no dead keys)");
        }
        hasIntroducedItself_ = true;
    }

    /// By hand, since the library sends only what is sound.
    void answerRudely(sd_bus_message *call) const
    {
        uint64_t number = 0;
        ::sd_bus_message_get_cookie(call, &number);
        const auto bytes = [](uint32_t value) {
            return std::string(reinterpret_cast<const char *>(&value), sizeof(value));
        };
        const std::string signature = manners_.signature;
        const std::string fields = std::string("\5\1u\0", 4) + bytes(uint32_t(number)) +
                                   std::string("\10\1g\0", 4) + char(signature.size()) + signature + '\0';
        std::string message = std::string("l\2\1\1", 4) + bytes(uint32_t(manners_.contents.size())) +
                              bytes(1000) + bytes(uint32_t(fields.size())) + fields;
        message.resize((message.size() + 7) / 8 * 8);
        message += manners_.contents;
        ::send(socket_, message.data(), message.size(), MSG_NOSIGNAL);
    }

    void tellOfChange() const
    {
        sd_bus_message *signal = nullptr;
        ::sd_bus_message_new_signal(bus_, &signal, "/Layouts", "org.kde.KeyboardLayouts", "layoutChanged");
        ::sd_bus_message_set_sender(signal, ":1.2");
        ::sd_bus_send(bus_, signal, nullptr);
        ::sd_bus_message_unref(signal);
    }

    Manners manners_;
    const ListeningSocket listener_;
    int socket_ = -1;
    sd_bus *bus_ = nullptr;
    bool hasIntroducedItself_ = false;
    std::atomic<bool> hasEnded_ = false;
    std::thread thread_;
};
