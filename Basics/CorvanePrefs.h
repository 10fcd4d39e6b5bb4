#pragma once

#include "Basics/AppearanceColor.h"
#include "Basics/LegacySettings.h"
#include "Basics/MIDIConfiguration.h"
#include "Platform/Notifications.h"

/// Posted by whoever has changed the settings.
inline const Platform::NotificationName PrefsControllerPrefsChanged{"PrefsControllerPrefsChanged"};

/// The user's settings. They are read once, when the object is made, and changes stay in memory until one of
/// the write operations runs; only the editor writes.
class CorvanePrefs : public Platform::Object
{
public:
    /// The one settings object of the process, made by the first call.
    static CorvanePrefs &sharedPrefs();
    QString description() const override { return "CorvanePrefs: " + Object::description(); }

    bool helperEnabled = true;        ///< whether the windowless program may run
    bool masterEnable = true;         ///< the master switch of the programming
    QString betaProgrammingVersion;   ///< the beta that last saved the programming, or empty
    QString previousInstalledVersion; ///< the release that was on this machine before, or empty
    /// Whether the user ever saved. Until then an empty programming gives way to the one that comes with the
    /// program.
    bool userWrittenPrefs = false;

    enum KeyboardLayout : quint32 { ANSI = 0x414E5349, ISO = 0x49534F20, JIS = 0x4A495320 };
    quint32 keystrokesKeyboardLayout = ANSI;

    std::shared_ptr<MIDIConfiguration> midiConfiguration; ///< may be null
    qint64 midiNoteNameOctaveOffset = 0;

    bool hideUtilityWindows = true; ///< while the editor is not the active application
    bool outputClear = true;        ///< whether the output window clears its text
    double outputDelay = 2;         ///< seconds until then

    /// The highest values that the graph of a mouse's acceleration shows; below 0 the curve decides.
    double usbMouseAccelerationMaxHScale = -1;
    double usbMouseAccelerationMaxVScale = -1;

    bool workspaceSnapToGrid = true;
    bool workspaceVisibleGrid = true;
    double workspaceHorizGrid = 10; ///< points
    double workspaceVertGrid = 10;
    AppearanceColor workspaceEnabledBackgroundColor;
    AppearanceColor workspaceDisabledBackgroundColor;
    AppearanceColor workspaceMajorGridColor;
    AppearanceColor workspaceMinorGridColor;

    /// What the tool tips of blocks, of connection points and of the editor's own controls show.
    bool toolTipElementType = true;
    bool toolTipElementSettings = true;
    bool toolTipElementNote = true;
    bool toolTipConnectionType = true;
    bool toolTipConnectionUsage = true;
    bool toolTipGUIElements = true;

    /// Reads the settings again, since the other program may have written them.
    void readFromDisk();
    /// Answers whether the settings were written; if not, `needsToWrite` is set.
    bool writeToDisk(bool userAsked);
    /// Why they were not, with the path.
    QString problem() const { return userDomain_.problem(); }
    bool writeToDiskIfNeeded() { return !needsToWrite || writeToDisk(false); }
    /// Whether there are changes that must be written before the editor ends.
    bool needsToWrite = false;

    QString userPreferencesPath() const { return userDomain_.path(); }
    QString hostPreferencesPath() const { return hostDomain_.path(); }

    /// What older releases kept in the settings. The files that hold these things today come first.
    QVariantList rootGroupArray() const { return legacy_.value("RootGroup").toList(); }
    QVariantList virtualDevices() const { return legacy_.value("VirtualDevices").toList(); }
    QVariantMap deviceTypesDict() const { return legacy_.value("DeviceTypes").toMap(); }
    QVariantMap deviceTypeDescriptions() const { return legacy_.value("DeviceDescriptions").toMap(); }
    /// To be called by who has put them into such a file, with the keys of what it holds now. Until then a
    /// copy is kept.
    void legacyValuesWereSaved(const QStringList &keys) { legacy_.wereSaved(keys); }

private:
    friend class CorvanePrefsTest;
    CorvanePrefs();

    void readPerUserPreferences();
    void readPerHostPreferences();
    void readMIDIConfiguration();
    bool writePerUserPreferences();
    void handlePre450Preferences();
    void handlePre4Preferences();

    Platform::PreferenceDomain userDomain_;
    Platform::PreferenceDomain hostDomain_;
    LegacySettings legacy_;
};
