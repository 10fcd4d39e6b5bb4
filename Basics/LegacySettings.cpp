#include "Basics/LegacySettings.h"

#include "Basics/ProductFolder.h"
#include "Basics/ProgramRole.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/PropertyLists/Values.h"

#include <QFile>

using namespace Platform;

namespace
{

constexpr struct {
    const char *key;
    bool (*isOfKind)(const QVariant &);
} legacyKeys[] = {
    {"DeviceDescriptions", isDictionary},
    {"DeviceTypes", isDictionary},
    {"RootGroup", isArray},
    {"VirtualDevices", isArray},
};

QString filePath() { return pathOfLegacyFile("Legacy Settings.plist"); }

} // namespace

void LegacySettings::read(const PreferenceDomain &settings)
{
    const PropertyListFile file = readPropertyListFile(filePath());
    if (file.state == PropertyListFile::Damaged || file.state == PropertyListFile::Unreadable) {
        logFailed("readPropertyListFile(filePath())", file.problem);
        if (programRole() == ProgramRole::Editor && file.state == PropertyListFile::Damaged)
            moveFileAside(filePath());
    }
    inFile_ = file.value.toMap();
    // The other program may have taken them into the programming since, where the user may have deleted some.
    values_.remove("VirtualDevices");
    unsaved_.remove("VirtualDevices");
    for (const auto &[key, isOfKind] : legacyKeys) {
        for (const QVariant &value : {inFile_.value(key), settings.value(key)}) {
            if (isOfKind(value))
                setValue(key, value);
        }
    }
}

void LegacySettings::setValue(const QString &key, const QVariant &value)
{
    if (value.toList().isEmpty() && value.toMap().isEmpty())
        return;
    values_.insert(key, value);
    unsaved_.insert(key, value);
}

void LegacySettings::moveOutOf(PreferenceDomain &settings)
{
    const bool isKept = writeFile();
    for (const auto &[key, isOfKind] : legacyKeys)
        settings.setValue(key, isKept ? QVariant() : unsaved_.value(key));
}

void LegacySettings::wereSaved(const QStringList &keys)
{
    for (const QString &key : keys)
        unsaved_.remove(key);
    writeFile();
}

/// Brings the file to what is unsaved; without that there is none.
bool LegacySettings::writeFile()
{
    if (unsaved_ == inFile_)
        return true;
    QString problem;
    const bool isWritten = unsaved_.isEmpty() ? QFile::remove(filePath())
                                              : makeApplicationSupportFolder().isEmpty() &&
                                                    writePropertyListFile(filePath(), unsaved_, &problem);
    if (!isWritten)
        return logFailed("isWritten", problem);
    inFile_ = unsaved_;
    return true;
}
