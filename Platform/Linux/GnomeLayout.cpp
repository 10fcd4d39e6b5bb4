#include "Platform/Linux/GnomeLayout.h"

#include "Platform/Linux/IBusLayouts.h"
#include "Platform/Machine.h"

namespace Platform
{

namespace
{
constexpr auto inputSources = "org.gnome.desktop.input-sources";
}

GnomeLayout::GnomeLayout(std::function<void()> changed)
    : DesktopLayout(std::move(changed)),
      service_({"org.freedesktop.portal.Desktop",
                "/org/freedesktop/portal/desktop",
                "org.freedesktop.portal.Settings",
                {"ReadAll"},
                inputSources},
               [this](const QVariant &answer) { read(answer); })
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
    const bool areNew = all != sources_.all(); // a method is installed before the user adds it
    sources_.read(all, written);
    // Without IBus GNOME never tells that the user has changed between several sources, but the X server may.
    isTold_ = !written.isEmpty() || all.size() == 1 || qEnvironmentVariableIsEmpty("DISPLAY");
    options_ = settings["xkb-options"].toStringList().join(',').toUtf8();
    tellLayout();
    if (areNew && std::ranges::count(all, "ibus", [](const QStringList &source) { return source.value(0); }))
        readInputMethods();
}

void GnomeLayout::readInputMethods()
{
    Machine::current().threads().read("Input Methods", [self = std::weak_ptr(self_)]() -> Threads::Call {
        return [self, layouts = layoutsOfInputMethods()] {
            const auto layout = self.lock();
            if (!layout)
                return;
            (*layout)->sources_.setLayoutsOfMethods(layouts);
            (*layout)->tellLayout();
        };
    });
}

void GnomeLayout::tellLayout()
{
    const QList<QByteArray> layoutAndVariant = sources_.layout().toUtf8().split('+');
    if (isTold_ && !layoutAndVariant[0].isEmpty())
        tell(XkbNames{layoutAndVariant[0], layoutAndVariant.value(1), options_});
    else
        tell({});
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
