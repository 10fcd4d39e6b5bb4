#pragma once

#include <QByteArray>
#include <QSocketNotifier>

#include <deque>
#include <functional>
#include <memory>
#include <optional>

/// Calls from one program of the user to another. They go through a socket in the file system, which nobody
/// else may open; where the disk can't be written, through one in memory.
namespace Platform
{

inline constexpr qsizetype longestLocalCall = 8192; ///< bytes, with room for any path; the same for answers

class LocalCallServer
{
public:
    using Handler = std::function<QByteArray(const QByteArray &call)>;

    /// Takes the place of an earlier program that answered there. The handler is called on the main loop,
    /// for one call at a time; an empty answer is none.
    LocalCallServer(const QString &path, Handler handler);
    ~LocalCallServer();
    LocalCallServer(const LocalCallServer &) = delete;
    LocalCallServer &operator=(const LocalCallServer &) = delete;

    bool isListening() const { return notifier_ != nullptr; }

private:
    /// Connected, but has not said yet what it wants.
    struct Caller;

    void acceptCaller();
    bool answer(int caller) const;
    bool listenAt(const QString &path);

    QByteArray path_;
    const Handler handler_;
    int socket_;
    std::unique_ptr<QSocketNotifier> notifier_;
    std::deque<std::unique_ptr<Caller>> callers_;
};

/// The other program's answer; nothing when it doesn't run or takes longer than it may.
std::optional<QByteArray> callLocally(const QString &path, const QByteArray &call, double secondsAtMost);

} // namespace Platform
