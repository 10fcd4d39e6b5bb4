#include "Platform/Linux/GnomeSources.h"

namespace Platform
{

namespace
{
constexpr int sourcesOfMap = 3; ///< with more of them GNOME has several maps
}

void GnomeSources::read(const List &sources, const List &written)
{
    const auto hasGone = [&](const QStringList &source) { return !sources.contains(source); };
    const bool isStart = !written_;
    if (isStart) {
        used_ = written;
        used_.removeIf(hasGone);
    }
    if (isStart || sources != sources_) {
        if (used_.size() > 1) {
            used_.removeIf(hasGone);
            std::ranges::copy_if(sources, std::back_inserter(used_),
                                 [&](const QStringList &source) { return !used_.contains(source); });
        } else {
            used_ = sources;
        }
    }
    if (!isStart && written != written_)
        used_ = written;
    sources_ = sources;
    written_ = written;
}

QString GnomeSources::layout() const
{
    for (const QStringList &source : used_) {
        const QString name = source.value(1);
        if (const QString layout = source.value(0) == "xkb" ? name : layoutsOfMethods_[name];
            !layout.isEmpty())
            return layout;
    }
    return {};
}

std::optional<int> GnomeSources::place() const
{
    const bool areLayouts =
        std::ranges::all_of(sources_, [](const QStringList &each) { return each.value(0) == "xkb"; });
    const qsizetype index = sources_.indexOf(QStringList{"xkb", layout()});
    return areLayouts && index >= 0 ? std::optional(int(index % sourcesOfMap)) : std::nullopt;
}

} // namespace Platform
