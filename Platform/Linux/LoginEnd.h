#pragma once

#include <functional>
#include <memory>

namespace Platform
{

/// Calls the function, once and on the main loop, when the user logs out of the session that started the
/// program. Most desktops leave their programs running then, and tell those without a window nothing.
class LoginEnd
{
public:
    explicit LoginEnd(std::function<void()> ended);
    ~LoginEnd();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace Platform
