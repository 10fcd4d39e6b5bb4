#include "Programming/Output/BeepElement.h"

#include "Platform/Machine.h"
#include "Platform/Sounds.h"

#include <QFileInfo>
#include <QUrl>

using namespace Platform;

const NotificationName BeepElementChanged{"BeepElementChanged"};

const Setting BeepElement::settings[] = {
    {.key = "OnSoundURL", .field = &BeepElement::onSound_, .touches = Face},
    {.key = "OffSoundURL", .field = &BeepElement::offSound_, .touches = Face},
};

const ElementClass BeepElement::classObject{"BeepElement",
                                            ActionElement::classObject,
                                            makeElement<BeepElement>,
                                            {.type = "Beep",
                                             .name = "Beep",
                                             .icon = "ElementIcon/Beep",
                                             .colors = BlockColors::Output,
                                             .inputs = {binaryPoint},
                                             .outputs = {binaryPoint},
                                             .settings = settings,
                                             .changed = &BeepElementChanged}};

/// Tools that take addresses apart write the host in small letters.
static bool isSound(const QString &url, const char *kind)
{
    return url.startsWith(kind, Qt::CaseInsensitive);
}
static bool isSilence(const QString &url) { return url.isEmpty() || isSound(url, BeepElement::noSoundURL); }

void BeepElement::playSound(const QString &url, FileActions &actions)
{
    if (isSilence(url))
        return;
    const bool isAlert = isSound(url, systemSoundURL);
    actions.add([=, path = QUrl(url).toLocalFile(), &sounds = Machine::current().sounds()] {
        // A document from another machine names sounds that lie elsewhere here, or nowhere. It still beeps.
        const bool isThere = isAlert || QFileInfo::exists(path);
        return sounds.playing(isThere ? path : sounds.soundNamed(nameOfSound(url)));
    });
}

QString BeepElement::nameOfSound(const QString &url)
{
    return isSilence(url)                 ? localized("None")
           : isSound(url, systemSoundURL) ? localized("System Alert")
                                          : QFileInfo(QUrl(url).path()).completeBaseName();
}

void BeepElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue =
        nameOfSound(onSound_) + (isSilence(offSound_) ? "" : " / " + nameOfSound(offSound_));
}

QStringList BeepElement::settingsLines() const
{
    return ActionElement::settingsLines() << localized("ON Sound: %@", nameOfSound(onSound_))
                                          << localized("OFF Sound: %@", nameOfSound(offSound_));
}
