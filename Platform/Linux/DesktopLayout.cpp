#include "Platform/Linux/DesktopLayout.h"

#include "Platform/Linux/GnomeLayout.h"
#include "Platform/Linux/KdeLayout.h"
#include "Platform/Linux/SwayLayout.h"

namespace Platform
{

std::unique_ptr<DesktopLayout> DesktopLayout::ofSession(std::function<void()> changed)
{
    if (qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        return nullptr;
    const QStringList desktops = qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':');
    if (desktops.contains("GNOME"))
        return std::make_unique<GnomeLayout>(std::move(changed));
    if (desktops.contains("KDE"))
        return std::make_unique<KdeLayout>(std::move(changed));
    if (!qEnvironmentVariableIsEmpty("SWAYSOCK"))
        return std::make_unique<SwayLayout>(std::move(changed));
    return nullptr;
}

void DesktopLayout::tell(const std::optional<XkbNames> &names)
{
    keymap_.connectIfLost();
    const auto previous = std::pair(names_, place_);
    names_ = names;
    findPlace();
    if (previous != std::pair(names_, place_))
        changed_();
}

void DesktopLayout::findPlace()
{
    const QStringList layouts = keymap_.get() ? layoutNames(keymap_.get()) : QStringList();
    const qsizetype place = layouts.isEmpty() ? -1 : placeAmong(layouts);
    place_ = place < layouts.size() ? place : -1;
}

std::shared_ptr<const KeyboardLayoutData> DesktopLayout::current() const
{
    if (place_ >= 0)
        return layoutAtPlace(keymap_.get(), quint32(place_));
    return names_ ? layoutWithNames(*names_) : nullptr;
}

} // namespace Platform
