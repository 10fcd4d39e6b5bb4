#include "Platform/Linux/GnomeLayout.h"

namespace Platform
{

namespace
{
constexpr auto inputSources = "org.gnome.desktop.input-sources";
}

GnomeLayout::GnomeLayout(std::function<void()> changed)
    : ServiceLayout({"org.freedesktop.portal.Desktop",
                     "/org/freedesktop/portal/desktop",
                     "org.freedesktop.portal.Settings",
                     {"ReadAll"},
                     inputSources},
                    std::move(changed))
{
}

void GnomeLayout::read(const QVariant &answer)
{
    if (!answer.isValid())
        return; // the portal comes again with the next question of whichever program
    const QVariantMap settings = answer.toMap().value(inputSources).toMap();
    const QVariantList all = settings["sources"].toList();
    const QVariantList used = settings["mru-sources"].toList();
    // Until the user changes between several sources the first is on. Without IBus GNOME never tells of that
    // change, but the X server may.
    const bool isFirstOn = all.size() == 1 || qEnvironmentVariableIsEmpty("DISPLAY");
    const QVariantList &sources = used.isEmpty() && isFirstOn ? all : used;
    // An input method keeps the layout that was on before it.
    const auto source = std::ranges::find_if(
        sources, [](const QVariant &each) { return each.toStringList().value(0) == "xkb"; });
    if (source == sources.end())
        return tell({});
    const QList<QByteArray> layoutAndVariant = source->toStringList().last().toUtf8().split('+');
    tell(XkbNames{layoutAndVariant[0], layoutAndVariant.value(1),
                  settings["xkb-options"].toStringList().join(',').toUtf8()});
}

} // namespace Platform
