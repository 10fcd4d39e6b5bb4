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
    if (const QByteArray socket = qgetenv("SWAYSOCK"); !socket.isEmpty())
        return std::make_unique<SwayLayout>(socket, std::move(changed));
    return nullptr;
}

void DesktopLayout::tell(const std::optional<XkbNames> &names)
{
    if (names == names_)
        return;
    names_ = names;
    changed_();
}

} // namespace Platform
