#include "Platform/Linux/GnomeSources.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// Names with a colon are those of input methods.
GnomeSources::List list(const QString &names)
{
    GnomeSources::List sources;
    for (const QString &name : names.split(' ', Qt::SkipEmptyParts))
        sources.append({name.contains(':') ? "ibus" : "xkb", name});
    return sources;
}

} // namespace

/// What GNOME's settings hold one after another, and which layout is on then at which place of the map.
TEST(GnomeSources, TellTheLayoutThatIsOn)
{
    struct State {
        const char *sources;
        const char *written;
        const char *layout;
        std::optional<int> place;
    };
    const std::pair<const char *, std::vector<State>> cases[] = {
        {"never changed", {{"us de", "", "us", 0}}},
        {"changed", {{"us de", "us de", "us", 0}, {"us de", "de us", "de", 1}}},
        {"the active one removed", {{"us de fr", "de us fr", "de", 1}, {"us fr", "de us fr", "us", 0}}},
        {"removed before the start", {{"us fr", "de fr us", "fr", 1}}},
        {"removed and added again",
         {{"us de", "de us", "de", 1}, {"us", "de us", "us", 0}, {"us de", "de us", "us", 0}}},
        {"of three removed and added again",
         {{"us de fr", "de fr us", "de", 1},
          {"us fr", "de fr us", "fr", 1},
          {"us fr de", "de fr us", "fr", 1}}},
        {"the whole list replaced", {{"us de", "de us", "de", 1}, {"fr gb", "de us", "fr", 0}}},
        {"in another order", {{"us de", "de us", "de", 1}, {"de us", "de us", "de", 0}}},
        {"four sources", {{"us de fr gb", "gb us de fr", "gb", 0}, {"us de fr gb", "fr gb us de", "fr", 2}}},
        {"an input method",
         {{"us mozc:jp de", "mozc:jp de us", "de", {}}, {"us de", "mozc:jp de us", "de", 1}}},
        {"an input method with a layout of its own",
         {{"hangul:ko de", "hangul:ko de", "kr+kr104", {}},
          {"hangul:ko de", "de hangul:ko", "de", {}},
          {"hangul:ko de mozc:jp", "mozc:jp hangul:ko de", "kr+kr104", {}}}},
        {"no sources", {{"", "", "", {}}}},
    };
    for (const auto &[name, states] : cases) {
        GnomeSources sources;
        sources.setLayoutsOfMethods({{"hangul:ko", "kr+kr104"}});
        for (size_t i = 0; i < states.size(); ++i) {
            SCOPED_TRACE(testing::Message() << name << ", state " << i);
            sources.read(list(states[i].sources), list(states[i].written));
            EXPECT_EQ(sources.layout(), states[i].layout);
            EXPECT_EQ(sources.place(), states[i].place);
        }
    }
}
