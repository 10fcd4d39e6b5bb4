#include "Platform/Linux/SwayLayout.h"

#include "Platform/Linux/UinputDevice.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTimer>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstring>
#include <utility>

namespace Platform
{

namespace
{

enum MessageType : quint32 { Subscribe = 2, GetInputs = 100, InputChanged = 0x80000015 };

constexpr QByteArrayView magic = "i3-ipc";
constexpr qsizetype headerSize = magic.size() + 2 * sizeof(quint32); ///< with the length and the type
constexpr qsizetype longestMessage = 0x100000;
constexpr std::chrono::milliseconds untilNextTry{100};

quint32 numberIn(const QByteArray &header, int index)
{
    quint32 numbers[2];
    std::memcpy(numbers, header.constData() + magic.size(), sizeof(numbers));
    return numbers[index];
}

/// As far as the beginning of the message tells.
qsizetype sizeOf(const QByteArray &beginning)
{
    return headerSize + (beginning.size() < headerSize ? 0 : numberIn(beginning, 0));
}

} // namespace

SwayLayout::SwayLayout(const QByteArray &path, std::function<void()> changed)
    : DesktopLayout(std::move(changed)),
      socket_(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)),
      notifier_(socket_, QSocketNotifier::Read)
{
    notifier_.setEnabled(false);
    QObject::connect(&notifier_, &QSocketNotifier::activated, [this] { receive(); });
    connect(path);
}

SwayLayout::~SwayLayout()
{
    notifier_.setEnabled(false);
    ::close(socket_);
}

/// Sway takes only a few at a time, and can't tell when there is room again. When the session starts, bars
/// and the like come all at once.
void SwayLayout::connect(const QByteArray &path)
{
    sockaddr_un address{AF_UNIX, {}};
    std::strncpy(address.sun_path, path.constData(), sizeof(address.sun_path) - 1);
    if (::connect(socket_, reinterpret_cast<sockaddr *>(&address), sizeof(address)) == 0) {
        notifier_.setEnabled(true);
        send(Subscribe, R"(["input"])");
        send(GetInputs, {});
    } else if (errno == EAGAIN) {
        QTimer::singleShot(untilNextTry, &notifier_, [this, path] { connect(path); });
    }
}

void SwayLayout::hangUp()
{
    notifier_.setEnabled(false);
    ::shutdown(socket_, SHUT_RDWR);
}

void SwayLayout::send(quint32 type, const QByteArray &contents)
{
    const quint32 numbers[] = {quint32(contents.size()), type};
    const QByteArray message =
        magic.toByteArray() + QByteArray(reinterpret_cast<const char *>(numbers), sizeof(numbers)) + contents;
    ::send(socket_, message.constData(), size_t(message.size()), MSG_NOSIGNAL);
}

/// No more than one message: keys come in between, however many there are.
void SwayLayout::receive()
{
    const qsizetype known = message_.size();
    message_.resize(sizeOf(message_));
    const ssize_t size = ::recv(socket_, message_.data() + known, size_t(message_.size() - known), 0);
    const bool hasEnded = size == 0 || (size < 0 && errno != EAGAIN);
    message_.resize(known + std::max<ssize_t>(0, size));
    const bool isGarbage = message_.size() >= headerSize && !message_.startsWith(magic);
    if (hasEnded || isGarbage || sizeOf(message_) > longestMessage)
        return hangUp();
    if (message_.size() < sizeOf(message_))
        return;

    const QByteArray message = std::exchange(message_, {});
    const quint32 type = numberIn(message, 1);
    if (type == InputChanged)
        send(GetInputs, {});
    else if (type == GetInputs)
        readInputs(message.sliced(headerSize));
}

void SwayLayout::readInputs(const QByteArray &inputs)
{
    std::optional<XkbNames> names;
    layouts_.clear();
    for (const QJsonValue &input : QJsonDocument::fromJson(inputs).array()) {
        const QStringList layouts = input["xkb_layout_names"].toVariant().toStringList();
        const int place = input["xkb_active_layout_index"].toInt();
        const bool isOurs = input["name"] == UinputDevice::keyboard;
        if (!layouts.isEmpty() && (isOurs || !names))
            names = XkbNames::ofDescription(layouts.value(place));
        if (isOurs) {
            layouts_ = layouts;
            place_ = place;
            break;
        }
    }
    tell(names);
}

/// The desktop's map is that of the keyboard used last.
qsizetype SwayLayout::placeAmong(const QStringList &layouts) const
{
    return layouts == layouts_ ? place_ : -1;
}

} // namespace Platform
