#pragma once

#include "Platform/Notifications.h"

#include <optional>

inline constexpr auto editorIdentifier = "com.halvex.Gantrix4";
inline constexpr auto helperIdentifier = "com.halvex.GantrixHelper";
/// Set to "YES" in the program's environment by the editor when it starts it.
inline constexpr auto ignoreHelperDisabled = "com.halvex.Gantrix.ignoreHelperDisabled";
/// The argument with which it ends with the login that started it.
inline constexpr auto untilLogout = "--until-logout";

/// The windowless program's work: it runs the user's programming while the editor is closed. It rests while
/// another user is in front of the machine, and while that sleeps.
///
/// The programming runs from the object's making until its end.
class GantrixHelper
{
public:
    GantrixHelper();
    ~GantrixHelper();

    /// The whole life of the program on the machine that is there; answers what `main` does. Ends at once
    /// when the settings forbid it to run and it was not the editor that started it, or when it runs already:
    /// that one reads the programming again then.
    static int run();
    /// Prints what would keep it from being of use here. Answers what `main` does: 0 when that is nothing.
    static int check();

    /// Whether it runs the programming, or would if the user were there. Not while the editor does.
    bool active() const { return state_ != Idle; }
    /// Reads all that is stored again; while the user is away, when they are back. Where that holds no
    /// programming, the one that runs goes on. Answers why there is none, or nothing.
    QString reopen();
    /// The user has another keyboard. Its layout is that of the machine, whatever the number.
    void setKeyboardResourceID(qint32 keyboard);

private:
    void followState();
    void stepBack();

    enum { Idle, Running, Suspended } state_ = Idle;
    Platform::Observations observations_;
};

/// How the editor speaks to it. Nothing when it does not run, or does not answer within a second.
namespace GantrixHelperService
{
std::optional<bool> active(double seconds = 1);
/// Asks it to end, without waiting.
void quit();
void setKeyboardResourceID(qint32 keyboard);
} // namespace GantrixHelperService
