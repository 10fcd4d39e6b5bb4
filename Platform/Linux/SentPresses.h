#pragma once

#include <QtGlobal>

#include <array>
#include <limits>
#include <mutex>

namespace Platform
{

/// The latest key presses that went out, and which of them have come back to one of our windows. From any
/// thread.
class SentPresses
{
public:
    void add(quint16 linuxCode, bool isDown);
    /// As `Desktop::hasPressed` and `forgetPress` are asked.
    bool contains(quint16 linuxCode, quint32 time) const;
    void remove(quint16 linuxCode, quint32 time);

private:
    struct Press {
        quint16 code = 0;
        bool isRemoved = true;
        qint64 down = 0; ///< in milliseconds of the steady clock, as the other
        qint64 up = std::numeric_limits<qint64>::max();
    };
    const Press *find(quint16 linuxCode, quint32 time) const;

    mutable std::mutex mutex_;
    std::array<Press, 4096> presses_; ///< enough for a window that is busy for seconds
    size_t next_ = 0;
};

} // namespace Platform
