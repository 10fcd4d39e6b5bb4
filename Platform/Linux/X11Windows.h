#pragma once

#include <QStringList>

#include <functional>
#include <memory>
#include <tuple>
#include <vector>

namespace Platform
{

/// Which programs have windows on the X server, and which of them is in front, as its window manager tells.
/// It has a connection of its own: on a shared one another thread that waits for an answer would take its
/// events.
class X11Windows
{
public:
    struct Window {
        qint64 processId = 0;   ///< 0 for those of programs on other machines
        QStringList names = {}; ///< of the application that it says to belong to, the surest first

        bool operator<(const Window &other) const
        {
            return std::tie(processId, names) < std::tie(other.processId, other.names);
        }
    };

    /// Calls the function in the thread's event loop when the windows may have changed.
    explicit X11Windows(std::function<void()> changed);
    ~X11Windows();

    /// None without a server.
    std::vector<Window> all();
    /// The one that has the keyboard.
    Window active();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace Platform
