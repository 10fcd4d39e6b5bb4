#include "Editor/Preferences/PreferenceValues.h"

#include "Basics/CorvanePrefs.h"
#include "Editor/Shared/UpdateSchedule.h"
#include "Kit/Drawing.h"
#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Programming/Notes/ElementNote.h"

using namespace Platform;
using Forms::Values;

namespace
{

struct Preference {
    const char *property;
    QVariant usual;
    std::function<QVariant()> read;
    std::function<void(const QVariant &)> write;
    std::optional<double> least = {};
};

CorvanePrefs &prefs() { return CorvanePrefs::sharedPrefs(); }

template <class T>
Preference setting(const char *property, T CorvanePrefs::*member, std::type_identity_t<T> usual,
                   std::optional<double> least = {})
{
    return {property, usual, [=] { return QVariant(prefs().*member); },
            [=](const QVariant &value) { prefs().*member = value.value<T>(); }, least};
}

Preference setting(const char *property, AppearanceColor CorvanePrefs::*member)
{
    const auto read = [=] {
        const Color color = (prefs().*member).color();
        return color.vxw_isEqualToColor((prefs().*member).defaultColor()) ? QColor()
                                                                          : Drawing::colorOf(color);
    };
    const auto write = [=](const QVariant &value) {
        const auto color = value.value<QColor>();
        (prefs().*member)
            .setColor(color.isValid() ? Color(Color::CalibratedRGB,
                                              {color.redF(), color.greenF(), color.blueF(), color.alphaF()})
                                      : (prefs().*member).defaultColor());
    };
    return {property, QColor(), read, write};
}

Preference userDefault(const char *property, const char *key, const QVariant &usual, auto read)
{
    return {property, usual, [=] { return QVariant(read()); },
            [=](const QVariant &value) { UserDefaults::setValue(key, value); }};
}

/// The style of new notes is stored as a whole, and so is not among them.
const std::vector<Preference> &preferences()
{
    static const std::vector<Preference> table{
        setting("HorizontalGrid", &CorvanePrefs::workspaceHorizGrid, 10, 2),
        setting("VerticalGrid", &CorvanePrefs::workspaceVertGrid, 10, 2),
        setting("SnapToGrid", &CorvanePrefs::workspaceSnapToGrid, true),
        setting("VisibleGrid", &CorvanePrefs::workspaceVisibleGrid, true),
        setting("MajorGridColor", &CorvanePrefs::workspaceMajorGridColor),
        setting("MinorGridColor", &CorvanePrefs::workspaceMinorGridColor),
        setting("EnabledBackgroundColor", &CorvanePrefs::workspaceEnabledBackgroundColor),
        setting("DisabledBackgroundColor", &CorvanePrefs::workspaceDisabledBackgroundColor),
        setting("OutputClear", &CorvanePrefs::outputClear, true),
        setting("OutputDelay", &CorvanePrefs::outputDelay, 2, 0),
        setting("HideUtilityWindows", &CorvanePrefs::hideUtilityWindows, true),
        userDefault("ChecksForUpdates", UpdateSchedule::checksAutomaticallyKey, true,
                    UpdateSchedule::checksAutomatically),
        userDefault("UpdateInterval", UpdateSchedule::intervalKey, UpdateSchedule::week,
                    UpdateSchedule::interval),
        setting("HelperEnabled", &CorvanePrefs::helperEnabled, true),
        setting("KeyboardLayout", &CorvanePrefs::keystrokesKeyboardLayout, CorvanePrefs::ANSI),
        userDefault("NoteBackgroundAlpha", "ElementNote_DefaultBackgroundAlpha", 0.5,
                    ElementNote::defaultBackgroundAlpha),
        setting("ToolTipElementType", &CorvanePrefs::toolTipElementType, true),
        setting("ToolTipElementSettings", &CorvanePrefs::toolTipElementSettings, true),
        setting("ToolTipElementNote", &CorvanePrefs::toolTipElementNote, true),
        setting("ToolTipConnectionType", &CorvanePrefs::toolTipConnectionType, true),
        setting("ToolTipConnectionUsage", &CorvanePrefs::toolTipConnectionUsage, true),
        setting("ToolTipGUIElements", &CorvanePrefs::toolTipGUIElements, true),
    };
    return table;
}

Values valuesOf(const TextStyle &style)
{
    return {{"NoteFont", PreferenceValues::fontOf(style)},
            {"NoteColor", style.color ? QColor(*style.color) : QColor()},
            {"NoteAlignment", Forms::stored(style.alignment)}};
}

} // namespace

Values PreferenceValues::stored()
{
    Values values = valuesOf(ElementNote::attributesForNewNote());
    for (const Preference &each : preferences())
        values[each.property] = each.read();
    return values;
}

Values PreferenceValues::defaults()
{
    Values values = valuesOf({});
    for (const Preference &each : preferences())
        values[each.property] = each.usual;
    return values;
}

bool PreferenceValues::store(const Values &changes)
{
    for (const Preference &each : preferences())
        if (const QVariant value = changes.value(each.property); value.isValid())
            each.write(each.least && value.toDouble() < *each.least ? each.usual : value);
    Values all = stored();
    all.insert(changes);
    ElementNote::setAttributesForNewNote(noteStyleIn(all));
    if (changes.contains("KeyboardLayout"))
        KeyboardLayoutController::sharedController().update();
    return prefs().writeToDisk(false);
}

TextStyle PreferenceValues::noteStyleIn(const Values &values)
{
    const QVariantList font = values["NoteFont"].toList();
    const auto color = values["NoteColor"].value<QColor>();
    return {.fontName = font[0].toString(),
            .fontSize = font[1].toDouble(),
            .bold = font[2].toBool(),
            .italic = font[3].toBool(),
            .color = color.isValid() ? std::optional(color.rgb() & 0xFFFFFF) : std::nullopt,
            .alignment = TextAlignment(values["NoteAlignment"].toInt())};
}

QVariant PreferenceValues::fontOf(const TextStyle &style)
{
    return QVariantList{style.fontName, style.fontSize, style.bold, style.italic};
}
