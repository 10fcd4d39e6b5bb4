#pragma once

#include "Platform/KeyboardLayout.h"

namespace Platform
{

/// The US layout, until another one is chosen.
class SimulatedKeyboardLayouts : public KeyboardLayouts
{
public:
    static std::shared_ptr<const KeyboardLayoutData> us();
    /// The US layout with accents: option and "`", "e", "i", "n" or "u" are dead keys.
    static std::shared_ptr<const KeyboardLayoutData> usWithDeadKeys();

    std::shared_ptr<const KeyboardLayoutData> current() override { return current_; }
    void setChangeHandler(std::function<void()> handler) override { handler_ = std::move(handler); }

    /// Null for none.
    void choose(std::shared_ptr<const KeyboardLayoutData> layout);

private:
    std::shared_ptr<const KeyboardLayoutData> current_ = us();
    std::function<void()> handler_;
};

} // namespace Platform
