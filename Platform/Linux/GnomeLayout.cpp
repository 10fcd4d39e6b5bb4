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
    const auto list = [&](const char *key) {
        GnomeSources::List sources;
        for (const QVariant &source : settings[key].toList())
            sources.append(source.toStringList());
        return sources;
    };
    const GnomeSources::List all = list("sources");
    const GnomeSources::List written = list("mru-sources");
    sources_.read(all, written);
    // Without IBus GNOME never tells that the user has changed between several sources, but the X server may.
    const bool isTold = !written.isEmpty() || all.size() == 1 || qEnvironmentVariableIsEmpty("DISPLAY");
    const QList<QByteArray> layoutAndVariant = sources_.layout().toUtf8().split('+');
    if (!isTold || layoutAndVariant[0].isEmpty())
        return tell({});
    tell(XkbNames{layoutAndVariant[0], layoutAndVariant.value(1),
                  settings["xkb-options"].toStringList().join(',').toUtf8()});
}

qsizetype GnomeLayout::placeAmong(const QStringList &layouts) const
{
    if (!names())
        return -1;
    if (const auto place = sources_.place())
        return *place;
    const auto layout = layoutWithNames(*names());
    return layout ? layouts.indexOf(layout->name) : -1;
}

} // namespace Platform
