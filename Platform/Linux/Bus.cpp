#include "Platform/Linux/Bus.h"

#include <systemd/sd-bus.h>

#include <poll.h>

namespace Platform
{

Bus::Bus(int (*open)(sd_bus **))
{
    if (open(&bus_) < 0)
        return;
    const auto follow = [this](QSocketNotifier::Type type) {
        auto notifier = std::make_unique<QSocketNotifier>(::sd_bus_get_fd(bus_), type);
        QObject::connect(notifier.get(), &QSocketNotifier::activated, [this] { process(); });
        return notifier;
    };
    canRead_ = follow(QSocketNotifier::Read);
    canWrite_ = follow(QSocketNotifier::Write);
}

Bus::~Bus()
{
    canRead_.reset();
    canWrite_.reset();
    ::sd_bus_close_unref(bus_);
}

void Bus::process()
{
    if (!bus_)
        return;
    int result = 0;
    while ((result = ::sd_bus_process(bus_, nullptr)) > 0) {
    }
    const bool isThere = result == 0;
    canRead_->setEnabled(isThere);
    canWrite_->setEnabled(isThere && ::sd_bus_get_events(bus_) & POLLOUT);
}

QVariant Bus::next(sd_bus_message *message)
{
    char type = 0;
    const char *contents = nullptr;
    if (::sd_bus_message_peek_type(message, &type, &contents) <= 0)
        return {};
    if (!contents) {
        union {
            const char *text;
            quint64 number = 0;
        } value;
        ::sd_bus_message_read_basic(message, type, &value);
        const bool isText = type == SD_BUS_TYPE_STRING || type == SD_BUS_TYPE_OBJECT_PATH;
        return isText ? QVariant(QString::fromUtf8(value.text)) : QVariant(value.number);
    }

    QVariantList values;
    QVariantMap map;
    const bool isMap = *contents == SD_BUS_TYPE_DICT_ENTRY_BEGIN;
    ::sd_bus_message_enter_container(message, type, contents);
    for (QVariant value = next(message); value.isValid(); value = next(message)) {
        if (isMap)
            map.insert(value.toList().value(0).toString(), value.toList().value(1));
        else
            values.append(value);
    }
    ::sd_bus_message_exit_container(message);
    return isMap ? QVariant(map) : type == SD_BUS_TYPE_VARIANT ? values.value(0) : QVariant(values);
}

} // namespace Platform
