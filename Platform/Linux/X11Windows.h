#pragma once

#include <QString>

#include <functional>
#include <memory>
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
        qint64 processId = 0;
        QString windowClass; ///< the application that it says to belong to
    };

    /// Calls the function on the main loop when the windows may have changed.
    explicit X11Windows(std::function<void()> changed);
    ~X11Windows();

    /// None without a server, and none of programs on other machines.
    std::vector<Window> all();
    /// 0 when no window has the keyboard.
    qint64 activeProcess();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace Platform
