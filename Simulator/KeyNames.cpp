#include "Simulator/KeyNames.h"

#include "Output/Driver/ModifierFlags.h"
#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Peribus/HIDNameFinder.h"
#include "Platform/Machine.h"
#include "Programming/Output/SingleKeyEvent.h"

#include <QRegularExpression>

namespace
{

using Layout = Platform::KeyboardLayoutData;

constexpr quint32 keyboardPage = 7;
constexpr quint32 firstModifier = 0xE0;
/// In the order of their usages.
constexpr struct {
    const char *name;
    quint32 flag;
} modifiers[] = {{"Ctrl", 0x40000}, {"Shift", 0x20000}, {"Alt", 0x80000}, {"Super", 0x100000}};

struct KeyEventText {
    explicit KeyEventText(const QString &event)
    {
        static const QRegularExpression format("^([0-9.]+ key )0x([0-9A-F]+) (\\w+) ?(?:0x([0-9A-F]+))?$");
        const QRegularExpressionMatch match = format.match(event);
        if (!match.hasMatch())
            return;
        const quint16 keyCode = match.captured(2).toUShort(nullptr, 16);
        while (usage < 0x100 && KeyboardLayout::keyOfRecords(quint8(usage)) != keyCode)
            ++usage;
        isKey = usage < 0x100;
        before = match.captured(1);
        action = match.captured(3);
        flags = match.captured(4).toUInt(nullptr, 16);
    }

    QString name() const { return HIDNameFinder::sharedNameFinder().nameForUsagePage(keyboardPage, usage); }

    /// What the layout writes on it, or else its name.
    QString writtenName() const
    {
        const QString written = KeyboardLayoutController::stringForRawKeyCode(usage, 0);
        const bool isSeen = !written.isEmpty() && written[0].isPrint() && !written[0].isSpace();
        return isSeen ? QString(written[0].toUpper()) : name().replace("Return", "Enter");
    }

    QString withModifiers(const QString &keyName) const
    {
        QString text;
        for (const auto &modifier : modifiers)
            if (flags & modifier.flag)
                text += QString(modifier.name) + '+';
        return text + keyName;
    }

    /// As the layout has it, which for a shortcut doesn't count. Alt is one unless it is the AltGr key.
    Layout::Key inLayout() const
    {
        const auto layout = Platform::Machine::current().keyboardLayouts().current();
        const quint32 held = flags >> 16;
        const quint16 keyCode = KeyboardLayout::virtualKeyCode(quint8(usage));
        if (!layout || keyCode >= Layout::keyCodes || held & ~quint32(Layout::Shift | Layout::Option))
            return {};
        const quint8 table = layout->tableOfModifiers[held];
        const bool isAltGr = flags & flagOfModifierKey(layout->optionKey) &&
                             table != layout->tableOfModifiers[held & ~quint32(Layout::Option)];
        return held & Layout::Option && !isAltGr ? Layout::Key() : layout->tables.at(table)[keyCode];
    }

    bool isKey = false; ///< that a keyboard has
    quint32 usage = 0;
    QString before;
    QString action;
    quint32 flags = 0;
};

/// Makes "left button down" of "button 0 down", and "dragged with left button" of "dragged with 0".
QString withButtonName(const QString &event)
{
    static const QRegularExpression format("^(dragged with |button )(\\d+)(?= )");
    const QRegularExpressionMatch match = format.match(event);
    if (!match.hasMatch())
        return event;
    constexpr const char *names[] = {"left button", "right button", "middle button"};
    const size_t number = match.captured(2).toUInt();
    return (match.captured(1) == "button " ? QString() : match.captured(1)) +
           (number < std::size(names) ? names[number] : QString("button %1").arg(number + 1)) +
           event.sliced(match.capturedEnd());
}

} // namespace

QString withKeyName(const QString &event)
{
    const KeyEventText key(event);
    return key.isKey ? key.before + key.name() + ' ' + key.action : event;
}

QString Transcript::of(const QStringList &events)
{
    QString text;
    for (const QString &event : events)
        text += of(event);
    return text;
}

QString Transcript::of(const QString &event)
{
    static const QRegularExpression consumerKey(" consumer key 0x([0-9A-F]+) (\\w+)$");
    if (const auto match = consumerKey.match(event); match.hasMatch())
        return match.captured(2) == "up"
                   ? QString()
                   : '(' +
                         SingleKeyEvent::nameForUsage(match.captured(1).toUInt(nullptr, 16),
                                                      SingleKeyEvent::consumerPage) +
                         ')';
    const KeyEventText key(event);
    if (!key.isKey)
        return '(' + withButtonName(event.section(' ', 1)) + ')';
    const bool isUp = key.action == "up";
    if (key.usage >= firstModifier) {
        const bool wasAlone = std::exchange(isModifierAlone_, !isUp);
        return isUp && wasAlone ? '(' + key.withModifiers(modifiers[key.usage % 4].name) + ')' : QString();
    }
    if (isUp)
        return {};
    isModifierAlone_ = false;
    const Layout::Key typed = key.inLayout();
    const int deadKey = std::exchange(deadKeyState_, typed.deadKeyState);
    if (deadKeyState_)
        return {};
    const auto composed = std::ranges::find(typed.compositions, deadKey, &Layout::Composition::state);
    QString text = composed == typed.compositions.end() ? typed.text : composed->text;
    text.replace('\r', '\n');
    // Keys such as Escape type nothing to be seen.
    const bool isSeen = !text.isEmpty() && (text[0].isPrint() || text[0].isSpace());
    return isSeen ? text : '(' + key.withModifiers(key.writtenName()) + ')';
}
