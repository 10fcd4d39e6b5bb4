#include "Platform/Linux/Bus.h"

#include "Platform/ReadInTime.h"

#include <QDeadlineTimer>

#include <systemd/sd-bus.h>

#include <poll.h>

#include <cerrno>
#include <limits>

namespace Platform
{

namespace
{

/// Answers as the bus does: 0 after the last value, and less for an error. There is room for so many values.
int read(sd_bus_message *message, QVariant &value, int &room)
{
    char type = 0;
    const char *contents = nullptr;
    int result = ::sd_bus_message_peek_type(message, &type, &contents);
    if (result <= 0)
        return result;
    if (--room < 0)
        return -EMSGSIZE;
    if (!contents) {
        union {
            const char *text;
            quint64 number = 0;
        } basic;
        result = ::sd_bus_message_read_basic(message, type, &basic);
        if (result > 0) {
            const bool isText = type == SD_BUS_TYPE_STRING || type == SD_BUS_TYPE_OBJECT_PATH;
            value = isText ? QVariant(QString::fromUtf8(basic.text)) : QVariant(basic.number);
        }
        return result;
    }

    QVariantList values;
    QVariantMap map;
    const bool isMap = *contents == SD_BUS_TYPE_DICT_ENTRY_BEGIN;
    result = ::sd_bus_message_enter_container(message, type, contents);
    for (QVariant each; result > 0 && (result = read(message, each, room)) > 0;) {
        if (isMap)
            map.insert(each.toList().value(0).toString(), each.toList().value(1));
        else
            values.append(each);
    }
    if (result < 0)
        return result;
    value = isMap ? QVariant(map) : type == SD_BUS_TYPE_VARIANT ? values.value(0) : QVariant(values);
    return ::sd_bus_message_exit_container(message);
}

} // namespace

Bus::Bus(int (*open)(sd_bus **))
{
    if (open(&bus_) < 0)
        return;
    // A service that hangs answers when it goes on.
    ::sd_bus_set_method_call_timeout(bus_, std::numeric_limits<uint64_t>::max());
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
    const int result = ::sd_bus_process(bus_, nullptr);
    const bool isThere = result >= 0, mayHaveMore = result > 0;
    canRead_->setEnabled(isThere);
    canWrite_->setEnabled(mayHaveMore || (isThere && ::sd_bus_get_events(bus_) & POLLOUT));
}

void Bus::processUntil(const std::function<bool()> &isEnough, std::chrono::milliseconds longest)
{
    const QDeadlineTimer end(longest);
    const auto rest = [&] { return quint64(end.remainingTimeNSecs() / 1000); };
    while (bus_ && !isEnough() && !end.hasExpired() && ::sd_bus_wait(bus_, rest()) >= 0)
        process();
}

void Bus::followService(const char *name, std::function<void(const QByteArray &)> changed)
{
    const auto ownerHandler = [](sd_bus_message *message, void *follower, sd_bus_error *) {
        const char *service = nullptr, *previousOwner = nullptr, *owner = nullptr;
        if (::sd_bus_message_read(message, "sss", &service, &previousOwner, &owner) >= 0)
            (*static_cast<std::function<void(const QByteArray &)> *>(follower))(owner);
        return 0;
    };
    const QByteArray match = QByteArray("type='signal',sender='org.freedesktop.DBus',"
                                        "member='NameOwnerChanged',arg0='") +
                             name + '\'';
    ::sd_bus_add_match_async(bus_, nullptr, match.constData(), ownerHandler, nullptr,
                             &followers_.emplace_back(std::move(changed)));
}

bool Bus::isUsersAwake()
{
    const auto isAwake = [] {
        sd_bus *bus = nullptr;
        const char *name = nullptr; // which the bus gives to each program
        const bool isAnswered = ::sd_bus_open_user(&bus) < 0 || ::sd_bus_get_unique_name(bus, &name) >= 0;
        ::sd_bus_close_unref(bus);
        return isAnswered;
    };
    return readInTime(isAwake, false, std::chrono::seconds(5));
}

QVariant Bus::next(sd_bus_message *message)
{
    QVariant value;
    int room = 5000; // answers that we ask for have some dozen
    return read(message, value, room) > 0 ? value : QVariant();
}

} // namespace Platform
