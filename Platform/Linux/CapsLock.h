#pragma once

#include <chrono>
#include <mutex>
#include <optional>

#include <linux/input-event-codes.h>

namespace Platform
{

/// How Caps Lock stands, of which the desktop tells some time after the key. From any thread.
class CapsLock
{
public:
    /// As the desktop tells.
    void set(bool isOn);
    /// Which key it is in the user's layout, as the kernel counts them. Until then it may be none.
    void setKey(int linuxCode);

    /// Before that key leaves us.
    void willSendKey(int linuxCode, bool isDown);
    /// The desktop may have read that one before we did.
    void userMovedKey(bool isDown);

    /// Nothing while the desktop has yet to tell what the key did.
    std::optional<bool> state() const;

private:
    void expectChange(bool isDown, std::chrono::milliseconds patience);
    bool hasToCome() const;

    mutable std::mutex mutex_;
    int key_ = KEY_CAPSLOCK;
    std::chrono::milliseconds patience_{100}; ///< with a desktop that may use the key for something else
    bool isOn_ = false;
    bool willBeOn_ = false;
    bool isUnlocking_ = false; ///< the key that is down, when it comes up
    std::chrono::steady_clock::time_point latestNews_;
};

} // namespace Platform
