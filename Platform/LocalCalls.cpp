#include "Platform/LocalCalls.h"

#include "Platform/Log.h"

#include <QFile>
#include <QScopeGuard>

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cmath>
#include <cstring>

namespace Platform
{

namespace
{

struct Address {
    sockaddr_un name{AF_UNIX, {}};
    socklen_t length = 0;

    const sockaddr *get() const { return reinterpret_cast<const sockaddr *>(&name); }
};

/// Nothing when the path is too long for a socket.
std::optional<Address> addressOf(const QByteArray &path)
{
    Address address;
    if (path.size() >= qsizetype(sizeof(address.name.sun_path)))
        return {};
    std::memcpy(address.name.sun_path, path.constData(), size_t(path.size()));
    address.length = sizeof(address.name);
    return address;
}

} // namespace

LocalCallServer::LocalCallServer(const QString &path, Handler handler)
    : path_(QFile::encodeName(path)),
      handler_(std::move(handler)),
      socket_(::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0))
{
    const auto address = addressOf(path_);
    ::unlink(path_.constData());
    if (!address || ::bind(socket_, address->get(), address->length) != 0 ||
        ::chmod(path_.constData(), 0600) != 0) {
        logFailed("bind", formatted("%@: %s", path, std::strerror(address ? errno : ENAMETOOLONG)));
        return;
    }
    notifier_ = std::make_unique<QSocketNotifier>(socket_, QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { answerCalls(); });
}

LocalCallServer::~LocalCallServer()
{
    if (isListening())
        ::unlink(path_.constData());
    notifier_.reset();
    ::close(socket_);
}

void LocalCallServer::answerCalls() const
{
    char call[longestLocalCall];
    Address caller;
    while (true) {
        caller.length = sizeof(caller.name);
        const ssize_t length = ::recvfrom(socket_, call, sizeof(call), 0,
                                          reinterpret_cast<sockaddr *>(&caller.name), &caller.length);
        if (length < 0)
            return;
        const QByteArray answer = handler_(QByteArray(call, length));
        ::sendto(socket_, answer.constData(), size_t(answer.size()), 0, caller.get(), caller.length);
    }
}

std::optional<QByteArray> callLocally(const QString &path, const QByteArray &call, double secondsAtMost)
{
    const int caller = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const auto close = qScopeGuard([caller] { ::close(caller); });
    double seconds = 0;
    const double microseconds = std::modf(secondsAtMost, &seconds) * 1e6;
    const timeval limit{time_t(seconds), suseconds_t(microseconds)};
    ::setsockopt(caller, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    ::setsockopt(caller, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof(limit));

    // A name that consists of its family alone makes the kernel choose one, to which the answer can go.
    const Address own;
    const auto server = addressOf(QFile::encodeName(path));
    char answer[longestLocalCall];
    if (!server || ::bind(caller, own.get(), sizeof(sa_family_t)) != 0 ||
        ::connect(caller, server->get(), server->length) != 0 ||
        ::send(caller, call.constData(), size_t(call.size()), 0) < 0)
        return {};
    const ssize_t length = ::recv(caller, answer, sizeof(answer), 0);
    return length < 0 ? std::nullopt : std::optional(QByteArray(answer, length));
}

} // namespace Platform
