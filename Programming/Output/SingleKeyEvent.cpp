#include "Programming/Output/SingleKeyEvent.h"

#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Peribus/HIDNameFinder.h"
#include "Platform/PropertyLists/Values.h"

#include <algorithm>

using namespace Platform;

namespace
{

/// What is written on keys that type no character of their own, or none that can be seen.
constexpr struct {
    quint16 usage;
    const char *name;
} keyNames[] = {
    {0x28, "Enter"}, {0x29, "Esc"},    {0x2A, "⌫"},     {0x2B, "Tab"},   {0x2C, "Space"}, {0x39, "Caps"},
    {0x3A, "F1"},    {0x3B, "F2"},     {0x3C, "F3"},    {0x3D, "F4"},    {0x3E, "F5"},    {0x3F, "F6"},
    {0x40, "F7"},    {0x41, "F8"},     {0x42, "F9"},    {0x43, "F10"},   {0x44, "F11"},   {0x45, "F12"},
    {0x46, "Print"}, {0x47, "Scroll"}, {0x48, "Pause"}, {0x49, "Ins"},   {0x4A, "Home"},  {0x4B, "PgUp"},
    {0x4C, "Del"},   {0x4D, "End"},    {0x4E, "PgDn"},  {0x4F, "→"},     {0x50, "←"},     {0x51, "↓"},
    {0x52, "↑"},     {0x53, "Num"},    {0x54, "/"},     {0x55, "*"},     {0x56, "-"},     {0x57, "+"},
    {0x58, "Enter"}, {0x59, "1"},      {0x5A, "2"},     {0x5B, "3"},     {0x5C, "4"},     {0x5D, "5"},
    {0x5E, "6"},     {0x5F, "7"},      {0x60, "8"},     {0x61, "9"},     {0x62, "0"},     {0x63, "."},
    {0x65, "Menu"},  {0x67, "="},      {0x68, "F13"},   {0x69, "F14"},   {0x6A, "F15"},   {0x6B, "F16"},
    {0x6C, "F17"},   {0x6D, "F18"},    {0x6E, "F19"},   {0x6F, "F20"},   {0x70, "F21"},   {0x71, "F22"},
    {0x72, "F23"},   {0x73, "F24"},    {0xE0, "Ctrl"},  {0xE1, "Shift"}, {0xE2, "Alt"},   {0xE3, "Super"},
    {0xE4, "Ctrl"},  {0xE5, "Shift"},  {0xE6, "Alt"},   {0xE7, "Super"},
};

} // namespace

std::vector<SingleKeyEvent> SingleKeyEvent::eventsWithArray(const QVariantList &numbers)
{
    std::vector<SingleKeyEvent> events;
    for (const QVariant &each : numbers)
        if (const auto number = unsignedIntegerValue(each))
            events.emplace_back(quint32(*number));
    return events;
}

quint32 SingleKeyEvent::numberFromUsage(quint16 usage, quint16 usagePage, bool keyPressed, quint32 keyboard)
{
    return usage | keyPressed * Pressed | (usagePage == consumerPage) * Consumer |
           (keyboard == CorvanePrefs::JIS) * OnJIS | (keyboard == CorvanePrefs::ISO) * OnISO;
}

CorvanePrefs::KeyboardLayout SingleKeyEvent::keyboardLayoutType() const
{
    return number_ & OnJIS ? CorvanePrefs::JIS : number_ & OnISO ? CorvanePrefs::ISO : CorvanePrefs::ANSI;
}

bool SingleKeyEvent::isModifier() const
{
    return usagePage() == keyboardPage && usage() >= firstModifier && usage() <= lastModifier;
}

static bool isAltGrKey(quint32 usage, quint32 usagePage)
{
    const auto layout = KeyboardLayoutController::layout();
    return usagePage == SingleKeyEvent::keyboardPage && usage == SingleKeyEvent::rightOption && layout &&
           layout->optionKey() == KeyboardLayout::virtualKeyCode(SingleKeyEvent::rightOption);
}

bool SingleKeyEvent::isAltGr() const { return isAltGrKey(usage(), usagePage()); }

bool SingleKeyEvent::isLetter() const
{
    const auto layout = KeyboardLayoutController::layout();
    return usagePage() == keyboardPage && layout && layout->isLetter(quint8(usage()));
}

std::optional<KeyboardTask> SingleKeyEvent::task() const
{
    const quint16 action = keyPressed() ? 0 : 1;
    if (usagePage() == consumerPage)
        return KeyboardTask{TaskType::ConsumerKey, usage(), action};
    const quint16 keyCode =
        usage() > 0xFF ? KeyboardLayout::noKey : KeyboardLayout::keyOfRecords(quint8(usage()));
    if (keyCode == KeyboardLayout::noKey)
        return {};
    return KeyboardTask{number_ & OnJIS ? TaskType::JISKeystroke : TaskType::Keystroke, keyCode, action};
}

QString SingleKeyEvent::keySourceStringForUsage(quint32 usage, quint32 usagePage)
{
    if (usagePage != keyboardPage)
        return {};
    if (isAltGrKey(usage, usagePage))
        return "AltGr";
    const auto *named = std::ranges::find(keyNames, usage, [](const auto &each) { return each.usage; });
    return named != std::end(keyNames) ? named->name
                                       : KeyboardLayoutController::stringForRawKeyCode(usage, 0);
}

QString SingleKeyEvent::nameForUsage(quint32 usage, quint32 usagePage)
{
    const QString written = keySourceStringForUsage(usage, usagePage);
    if (!written.isEmpty())
        return written;
    // Keyboards turn the volume up and down, and Linux takes two keys for the screen's brightness.
    return HIDNameFinder::sharedNameFinder()
        .nameForUsagePage(usagePage, usage)
        .replace(" Increment", " Up")
        .replace(" Decrement", " Down")
        .replace("Alternate Audio", "Brightness");
}

QString SingleKeyEvent::keysText(const QVariantList &numbers)
{
    QStringList keys;
    std::vector<quint32> pressed;
    for (const SingleKeyEvent &event : eventsWithArray(numbers)) {
        const quint32 press = event.number_ | Pressed;
        if (event.keyPressed())
            pressed.push_back(press);
        else if (std::ranges::find(pressed, press) != pressed.end())
            continue;
        keys << nameForUsage(event.usage(), event.usagePage());
    }
    return keys.join(' ');
}
