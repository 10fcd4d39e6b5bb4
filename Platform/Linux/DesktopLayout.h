#pragma once

#include "Platform/Linux/WaylandKeymap.h"
#include "Platform/Linux/XkbLayout.h"

namespace Platform
{

/// Which layout is on, as a Wayland desktop tells. Its X server hears of a change only while one of the
/// windows there has the keyboard.
class DesktopLayout
{
public:
    virtual ~DesktopLayout() = default;
    DesktopLayout(const DesktopLayout &) = delete;
    DesktopLayout &operator=(const DesktopLayout &) = delete;

    /// Null in a session whose desktop doesn't tell, and under Xorg, which knows it itself.
    static std::unique_ptr<DesktopLayout> ofSession(std::function<void()> changed);

    /// False until the desktop has told. Nobody waits for it.
    bool isKnown() const { return place_ >= 0 || names_; }
    /// Null when it isn't known.
    std::shared_ptr<const KeyboardLayoutData> current() const;

protected:
    explicit DesktopLayout(std::function<void()> changed) : changed_(std::move(changed)) {}
    /// The names count while the place of the layout isn't known.
    void tell(const std::optional<XkbNames> &names);
    const std::optional<XkbNames> &names() const { return names_; }
    /// In the desktop's map, which has layouts of these names. Negative when that can't be said.
    virtual qsizetype placeAmong(const QStringList &layouts) const = 0;

private:
    void findPlace();

    const std::function<void()> changed_;
    std::optional<XkbNames> names_;
    qsizetype place_ = -1;
    WaylandKeymap keymap_{[this] {
        findPlace();
        changed_();
    }};
};

} // namespace Platform
