#include "Platform/Linux/SwayLayout.h"

#include "Platform/Linux/UinputDevice.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace Platform
{

namespace
{

enum MessageType : quint32 { Subscribe = 2, GetInputs = 100, InputChanged = 0x80000015 };

constexpr QByteArrayView magic = "i3-ipc";
constexpr qsizetype headerSize = magic.size() + 2 * sizeof(quint32); ///< with the length and the type

} // namespace

SwayLayout::SwayLayout(const QByteArray &path, std::function<void()> changed)
    : DesktopLayout(std::move(changed)),
      socket_(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)),
      notifier_(socket_, QSocketNotifier::Read)
{
    sockaddr_un address{AF_UNIX, {}};
    std::strncpy(address.sun_path, path.constData(), sizeof(address.sun_path) - 1);
    // It takes only a few at a time. When the session starts, bars and the like come all at once.
    if (::connect(socket_, reinterpret_cast<sockaddr *>(&address), sizeof(address)) < 0) {
        notifier_.setEnabled(false);
        return;
    }
    QObject::connect(&notifier_, &QSocketNotifier::activated, [this] { receive(); });
    send(Subscribe, R"(["input"])");
    send(GetInputs, {});
}

SwayLayout::~SwayLayout()
{
    notifier_.setEnabled(false);
    ::close(socket_);
}

void SwayLayout::send(quint32 type, const QByteArray &contents)
{
    const quint32 numbers[] = {quint32(contents.size()), type};
    const QByteArray message =
        magic.toByteArray() + QByteArray(reinterpret_cast<const char *>(numbers), sizeof(numbers)) + contents;
    ::send(socket_, message.constData(), size_t(message.size()), MSG_NOSIGNAL | MSG_DONTWAIT);
}

void SwayLayout::receive()
{
    char part[0x4000];
    const ssize_t size = ::recv(socket_, part, sizeof(part), MSG_DONTWAIT);
    if (size == 0 || (size < 0 && errno != EAGAIN))
        return notifier_.setEnabled(false);
    received_.append(part, std::max<ssize_t>(0, size));

    while (received_.size() >= headerSize) {
        quint32 numbers[2];
        std::memcpy(numbers, received_.constData() + magic.size(), sizeof(numbers));
        const auto [length, type] = numbers;
        if (received_.size() - headerSize < length)
            return;
        const QByteArray contents = received_.sliced(headerSize, length);
        received_.remove(0, headerSize + length);
        if (type == InputChanged)
            send(GetInputs, {});
        else if (type == GetInputs)
            readInputs(contents);
    }
}

void SwayLayout::readInputs(const QByteArray &inputs)
{
    std::optional<XkbNames> names;
    for (const QJsonValue &input : QJsonDocument::fromJson(inputs).array()) {
        const QJsonArray layouts = input["xkb_layout_names"].toArray();
        const bool isOurs = input["name"] == UinputDevice::keyboard;
        if (!layouts.isEmpty() && (isOurs || !names))
            names = XkbNames::ofDescription(layouts[input["xkb_active_layout_index"].toInt()].toString());
        if (isOurs)
            break;
    }
    tell(names);
}

} // namespace Platform
