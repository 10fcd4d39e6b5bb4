#pragma once

#include "Platform/Preferences.h"

/// What older releases kept among the settings and other files hold now: the programming ("RootGroup"), the
/// "VirtualDevices", the "DeviceTypes" and the "DeviceDescriptions". The settings lose them when they are
/// first written. Until the other files hold them they wait in a file of their own, which later starts read
/// as well.
class LegacySettings
{
public:
    void read(const Platform::PreferenceDomain &settings);
    /// For this whole run, also after it was saved elsewhere.
    QVariant value(const QString &key) const { return values_.value(key); }
    void setValue(const QString &key, const QVariant &value);

    /// Removes the keys from the settings. When the file can't be written they stay there.
    void moveOutOf(Platform::PreferenceDomain &settings);
    /// Another file holds these now.
    void wereSaved(const QStringList &keys);

private:
    bool writeFile();

    QVariantMap values_;
    QVariantMap unsaved_;
    QVariantMap inFile_;
};
