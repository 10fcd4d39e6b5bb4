#pragma once

#include "Platform/FileActions.h"
#include "Programming/Page/ActionElement.h"

/// Plays one sound when its input turns ON and another when it turns OFF. A sound is one of these addresses,
/// or that of a file.
class BeepElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    static constexpr auto noSoundURL = "gantx://com.halvex.Gantrix.BeepElement.NoSound";
    static constexpr auto systemSoundURL = "gantx://com.halvex.Gantrix.BeepElement.SystemSound";
    /// Followed by "/" and the name of an installed sound. Only older documents hold these.
    static constexpr auto namedSoundURL = "gantx://com.halvex.Gantrix.BeepElement.NamedSound";

    static void playSound(const QString &url, Platform::FileActions &actions);
    static QString nameOfSound(const QString &url);

    void performAction() override { playSound(output().value() ? onSound_ : offSound_, files_); }
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    QString onSound_ = systemSoundURL;
    QString offSound_ = noSoundURL;
    Platform::FileActions files_;
};
