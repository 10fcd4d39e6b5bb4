#pragma once

#include "Platform/Applications.h"
#include "Platform/Clock.h"
#include "Platform/Desktop.h"
#include "Platform/HID/HID.h"
#include "Platform/KeyboardLayout.h"
#include "Platform/MainLoop.h"
#include "Platform/Services.h"
#include "Platform/Session.h"
#include "Platform/Threads.h"

namespace Platform
{

class Driver;
class Launcher;
class ScriptComponent;
class Sounds;

/// The world outside the program. There are two: the Linux machine that the program runs on, and a simulated
/// one whose clock moves only when told to and which records what is put out. No other code can tell which it
/// is on.
class Machine
{
public:
    Machine();
    virtual ~Machine();
    Machine(const Machine &) = delete;
    Machine &operator=(const Machine &) = delete;

    /// The one machine of the process. It must have been made before.
    static Machine &current();
    /// The same, or null while there is none. From any thread.
    static Machine *existing();

    virtual Clock &clock() = 0;
    virtual MainLoop &mainLoop() = 0;
    virtual HIDSystem &hid() = 0;
    virtual Driver &driver() = 0;
    virtual RunningApplications &applications() = 0;
    virtual Threads &threads() = 0;
    virtual Desktop &desktop() = 0;
    virtual KeyboardLayouts &keyboardLayouts() = 0;
    virtual Session &session() = 0;
    virtual Launcher &launcher() = 0;
    virtual Sounds &sounds() = 0;
    virtual ScriptComponent &scripts() = 0;
    Services &services() { return services_; }

private:
    Services services_;
    Machine *outer_; ///< the one that this replaces while it lives, as a test may do
};

inline Moment now() { return Machine::current().clock().now(); }

} // namespace Platform
