#pragma once

#include <QByteArray>
#include <QSocketNotifier>

#include <functional>
#include <memory>
#include <optional>

/// Calls from one program of the user to another. They go through a socket in the file system, which nobody
/// else may open.
namespace Platform
{

inline constexpr qsizetype longestLocalCall = 256; ///< bytes; the same for answers

class LocalCallServer
{
public:
    using Handler = std::function<QByteArray(const QByteArray &call)>;

    /// Takes the place of an earlier program that answered there. The handler is called on the main loop.
    LocalCallServer(const QString &path, Handler handler);
    ~LocalCallServer();
    LocalCallServer(const LocalCallServer &) = delete;
    LocalCallServer &operator=(const LocalCallServer &) = delete;

    bool isListening() const { return notifier_ != nullptr; }

private:
    void answerCalls() const;

    const QByteArray path_;
    const Handler handler_;
    int socket_;
    std::unique_ptr<QSocketNotifier> notifier_;
};

/// The other program's answer; nothing when it doesn't run or takes longer than it may.
std::optional<QByteArray> callLocally(const QString &path, const QByteArray &call, double secondsAtMost);

} // namespace Platform
