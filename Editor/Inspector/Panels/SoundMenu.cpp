#include "Editor/Inspector/Panels/SoundMenu.h"

#include "Platform/Machine.h"
#include "Platform/Sounds.h"
#include "Platform/Threads.h"
#include "Programming/Output/BeepElement.h"

#include <QUrl>

using namespace Platform;
using Forms::Choice;

namespace
{

std::vector<Choice> installed;

using Folders = std::vector<std::pair<KnownText, QStringList>>;

void take(const Folders &folders)
{
    const bool hasHeadings = folders.size() > 1;
    for (const auto &[heading, paths] : folders) {
        installed.emplace_back();
        if (hasHeadings)
            installed.push_back({.title = heading});
        for (const QString &path : paths) {
            const QString url = QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
            installed.push_back(
                {.value = url, .argument = (hasHeadings ? "   " : "") + BeepElement::nameOfSound(url)});
        }
    }
    post(Forms::ChoicesChanged);
}

Threads::Call search(const Sounds &sounds)
{
    using enum Sounds::Place;
    constexpr struct {
        Sounds::Place place;
        KnownText heading;
    } places[] = {{System, "System"}, {Network, "Network"}, {Shared, "Shared"}, {User, "User"}};
    Folders folders;
    for (const auto &[place, heading] : places)
        if (const QStringList paths = sounds.soundsIn(place); !paths.isEmpty())
            folders.emplace_back(heading, paths);
    return [folders] { take(folders); };
}

} // namespace

std::vector<Choice> SoundMenu::choices(const Forms::Values &)
{
    if (static bool hasSearched = false; !std::exchange(hasSearched, true))
        Machine::current().threads().read("Sounds",
                                          [&sounds = Machine::current().sounds()] { return search(sounds); });
    std::vector<Choice> all{
        {BeepElement::noSoundURL, "None"}, {}, {BeepElement::systemSoundURL, "System Alert Sound"}};
    all.insert(all.end(), installed.begin(), installed.end());
    return all;
}

QVariant SoundMenu::itemFor(const QVariant &stored)
{
    const QString url = stored.toString();
    for (const char *own : {BeepElement::noSoundURL, BeepElement::systemSoundURL})
        if (url.isEmpty() || url.startsWith(own, Qt::CaseInsensitive))
            return own;
    if (std::ranges::count(installed, stored, &Choice::value))
        return stored;
    const auto named =
        std::ranges::find_if(installed, [name = BeepElement::nameOfSound(url)](const Choice &sound) {
            return sound.value.isValid() && sound.argument.trimmed() == name;
        });
    return named == installed.end() ? QVariant() : named->value;
}

void SoundMenu::play(const QVariant &url)
{
    static FileActions actions;
    BeepElement::playSound(url.toString(), actions);
}
