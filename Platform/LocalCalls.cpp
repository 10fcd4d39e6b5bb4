#include "Platform/LocalCalls.h"

#include "Platform/Folders.h"
#include "Platform/Log.h"

#include <QFile>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace Platform
{

namespace
{

/// An address has room for about 100 bytes, so it names the folder by an open file.
class Address
{
public:
    explicit Address(const QByteArray &path)
    {
        const qsizetype slash = path.lastIndexOf('/');
        folder_ = ::open(path.left(slash + 1).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC);
        std::snprintf(name_.sun_path, sizeof(name_.sun_path), "/proc/self/fd/%d/%s", folder_,
                      path.constData() + slash + 1);
    }
    ~Address() { ::close(folder_); }
    Address(const Address &) = delete;

    const sockaddr *get() const { return reinterpret_cast<const sockaddr *>(&name_); }
    static constexpr socklen_t length = sizeof(sockaddr_un);

private:
    sockaddr_un name_{AF_UNIX, {}};
    int folder_;
};

constexpr size_t mostCallers = 8;

} // namespace

struct LocalCallServer::Caller {
    explicit Caller(int socket) : notifier(socket, QSocketNotifier::Read) {}
    ~Caller() { hangUp(); }

    void hangUp()
    {
        if (!notifier.isEnabled())
            return;
        notifier.setEnabled(false);
        ::close(int(notifier.socket()));
    }

    QSocketNotifier notifier;
};

LocalCallServer::LocalCallServer(const QString &path, Handler handler)
    : handler_(std::move(handler)),
      socket_(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0))
{
    if (!listenAt(path)) {
        const int reason = errno;
        if (!listenAt(Folders::madeInMemory(path))) {
            logFailed("bind", formatted("%@: %s", path, std::strerror(reason)));
            return;
        }
    }
    notifier_ = std::make_unique<QSocketNotifier>(socket_, QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { acceptCaller(); });
}

bool LocalCallServer::listenAt(const QString &path)
{
    path_ = QFile::encodeName(path);
    const Address address(path_);
    ::unlink(path_.constData());
    return ::bind(socket_, address.get(), Address::length) == 0 && ::chmod(path_.constData(), 0600) == 0 &&
           ::listen(socket_, SOMAXCONN) == 0;
}

LocalCallServer::~LocalCallServer()
{
    if (isListening())
        ::unlink(path_.constData());
    notifier_.reset();
    ::close(socket_);
}

/// One caller in each turn of the main loop, so that a flood of them keeps nothing else waiting. Each has a
/// connection of its own: an answer that is never read takes no room from the others.
void LocalCallServer::acceptCaller()
{
    const int socket = ::accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    if (socket < 0)
        return;
    if (answer(socket)) {
        ::close(socket);
        return;
    }
    std::erase_if(callers_, [](const auto &caller) { return !caller->notifier.isEnabled(); });
    if (callers_.size() == mostCallers)
        callers_.pop_front();
    Caller *caller = callers_.emplace_back(std::make_unique<Caller>(socket)).get();
    QObject::connect(&caller->notifier, &QSocketNotifier::activated, [this, caller, socket] {
        if (answer(socket))
            caller->hangUp();
    });
}

/// False while the call is yet to come.
bool LocalCallServer::answer(int caller) const
{
    char call[longestLocalCall];
    const ssize_t length = ::recv(caller, call, sizeof(call), 0);
    if (length <= 0)
        return length == 0 || errno != EAGAIN;
    const QByteArray answer = handler_(QByteArray(call, length));
    ::send(caller, answer.constData(), size_t(answer.size()), MSG_NOSIGNAL);
    return true;
}

std::optional<QByteArray> callLocally(const QString &path, const QByteArray &call, double secondsAtMost)
{
    const int caller = ::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
    const auto close = qScopeGuard([caller] { ::close(caller); });
    double seconds = 0;
    const double microseconds = std::modf(secondsAtMost, &seconds) * 1e6;
    const timeval limit{time_t(seconds), suseconds_t(microseconds)};
    ::setsockopt(caller, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    ::setsockopt(caller, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof(limit));

    const auto connect = [caller](const QString &to) {
        return ::connect(caller, Address(QFile::encodeName(to)).get(), Address::length) == 0;
    };
    char answer[longestLocalCall];
    if ((!connect(path) && !connect(Folders::inMemory(path))) ||
        ::send(caller, call.constData(), size_t(call.size()), MSG_NOSIGNAL) < 0)
        return {};
    const ssize_t length = ::recv(caller, answer, sizeof(answer), 0);
    return length <= 0 ? std::nullopt : std::optional(QByteArray(answer, length));
}

} // namespace Platform
