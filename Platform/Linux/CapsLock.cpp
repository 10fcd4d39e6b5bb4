#include "Platform/Linux/CapsLock.h"

namespace Platform
{

using namespace std::chrono_literals;

void CapsLock::set(bool isOn)
{
    const std::lock_guard lock(mutex_);
    isOn_ = isOn;
}

void CapsLock::setKey(int linuxCode)
{
    const std::lock_guard lock(mutex_);
    key_ = linuxCode;
    patience_ = 1s;
}

void CapsLock::willSendKey(int linuxCode, bool isDown)
{
    const std::lock_guard lock(mutex_);
    if (linuxCode == key_)
        expectChange(isDown, patience_);
}

void CapsLock::userMovedKey(bool isDown)
{
    const std::lock_guard lock(mutex_);
    if (key_ == KEY_CAPSLOCK)
        expectChange(isDown, 100ms);
}

std::optional<bool> CapsLock::state() const
{
    const std::lock_guard lock(mutex_);
    return hasToCome() ? std::nullopt : std::optional(isOn_);
}

/// The key locks when it goes down, and unlocks when it comes up.
void CapsLock::expectChange(bool isDown, std::chrono::milliseconds patience)
{
    if (isDown)
        isUnlocking_ = hasToCome() ? willBeOn_ : isOn_;
    if (isDown == isUnlocking_)
        return;
    willBeOn_ = isDown;
    latestNews_ = std::chrono::steady_clock::now() + patience;
}

bool CapsLock::hasToCome() const
{
    return isOn_ != willBeOn_ && std::chrono::steady_clock::now() < latestNews_;
}

} // namespace Platform
