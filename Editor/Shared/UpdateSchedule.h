#pragma once

#include "Platform/Preferences.h"
#include "Platform/PropertyLists/Values.h"

#include <QDateTime>

/// When the editor looks for updates, as the user's defaults hold it. `PrefsControllerPrefsChanged` follows a
/// change by the user.
namespace UpdateSchedule
{

inline constexpr auto checksAutomaticallyKey = "Updater_ChecksAutomatically";
inline constexpr auto intervalKey = "Updater_CheckInterval";
inline constexpr auto lastCheckKey = "Updater_LastCheckDate";

inline constexpr int hour = 3600, day = 24 * hour, week = 7 * day, month = 30 * day;

inline bool checksAutomatically()
{
    return Platform::boolValue(Platform::UserDefaults::value(checksAutomaticallyKey)).value_or(true);
}

/// In seconds.
inline int interval()
{
    return std::max(hour, Platform::intValue(Platform::UserDefaults::value(intervalKey)).value_or(week));
}

/// Invalid before the first.
inline QDateTime lastCheck() { return Platform::UserDefaults::value(lastCheckKey).toDateTime(); }

} // namespace UpdateSchedule
