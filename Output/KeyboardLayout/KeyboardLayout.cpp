#include "Output/KeyboardLayout/KeyboardLayout.h"

#include "Output/Driver/VirtualDesktopTask.h"

#include "Platform/Desktop.h"
#include "Platform/Log.h"

#include <algorithm>

using Layout = Platform::KeyboardLayoutData;
using Platform::formatted;

namespace
{

constexpr quint16 none = KeyboardLayout::noKey;
constexpr quint16 keyCodeOfUsage[0x100] = {
    none, none, none, none, 0x00, 0x0B, 0x08, 0x02, 0x0E, 0x03, 0x05, 0x04, 0x22, 0x26, 0x28, 0x25, // 0x00
    0x2E, 0x2D, 0x1F, 0x23, 0x0C, 0x0F, 0x01, 0x11, 0x20, 0x09, 0x0D, 0x07, 0x10, 0x06, 0x12, 0x13, // 0x10
    0x14, 0x15, 0x17, 0x16, 0x1A, 0x1C, 0x19, 0x1D, 0x24, 0x35, 0x33, 0x30, 0x31, 0x1B, 0x18, 0x21, // 0x20
    0x1E, 0x2A, 0x2A, 0x29, 0x27, 0x32, 0x2B, 0x2F, 0x2C, 0x39, 0x7A, 0x78, 0x63, 0x76, 0x60, 0x61, // 0x30
    0x62, 0x64, 0x65, 0x6D, 0x67, 0x6F, 0x69, 0x6B, 0x71, 0x72, 0x73, 0x74, 0x75, 0x77, 0x79, 0x7C, // 0x40
    0x7B, 0x7D, 0x7E, 0x47, 0x4B, 0x43, 0x4E, 0x45, 0x4C, 0x53, 0x54, 0x55, 0x56, 0x57, 0x58, 0x59, // 0x50
    0x5B, 0x5C, 0x52, 0x41, 0x0A, 0x6E, 0x7F, 0x51, 0x69, 0x6B, 0x71, 0x6A, 0x40, 0x4F, 0x50, 0x5A, // 0x60
    none, none, none, none, none, 0x72, none, none, none, none, none, none, none, none, none, 0x4A, // 0x70
    0x48, 0x49, none, none, none, 0x5F, none, 0x5E, none, 0x5D, none, none, none, none, none, none, // 0x80
    0x68, 0x66, none, none, none, none, none, none, none, none, none, none, none, none, none, none, // 0x90
    none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, // 0xA0
    none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, // 0xB0
    none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, // 0xC0
    none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, // 0xD0
    0x3B, 0x38, 0x3A, 0x37, 0x3E, 0x3C, 0x3D, 0x36, none, none, none, none, none, none, none, none, // 0xE0
    none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, none, // 0xF0
};

/// A character that several combinations type is typed with the first of them.
constexpr quint8 modifiersInOrder[] = {
    0,
    Layout::Shift,
    Layout::Option,
    Layout::Control,
    Layout::Shift | Layout::Option,
    Layout::Shift | Layout::Control,
    Layout::Option | Layout::Control,
    Layout::Shift | Layout::Option | Layout::Control,
};

QString printable(const QString &text)
{
    QString result;
    for (const QChar unit : text)
        result += unit.isPrint() ? QString(unit) : formatted("0x%04X", unit.unicode());
    return result;
}

} // namespace

quint16 KeyboardLayout::virtualKeyCode(quint8 usage) { return keyCodeOfUsage[usage]; }

quint16 KeyboardLayout::keyOfRecords(quint8 usage)
{
    constexpr quint8 firstKey = 0x04, f13 = 0x68, f15 = 0x6A, help = 0x75;
    const bool sharesCode = (usage >= f13 && usage <= f15) || usage == help;
    const quint16 keyCode = virtualKeyCode(usage);
    return sharesCode || (keyCode == noKey && usage >= firstKey) ? Platform::KeyEvent::byUsage + usage
                                                                 : keyCode;
}

KeyboardLayout::KeyboardLayout(std::shared_ptr<const Layout> data, bool isForJISKeyboard)
    : data_(std::move(data)), table_(makeTable(0)), tableWithCapsLock_(makeTable(Layout::CapsLock))
{
    // The lock can leave a character without a key. In the wrong case it is better than missing.
    for (size_t unit = 0; unit < table_.pairs.size(); ++unit)
        if (tableWithCapsLock_.pairs[unit].count == 0)
            tableWithCapsLock_.pairs[unit] = table_.pairs[unit];
    if (data_->showsANSIKeyboard && isForJISKeyboard)
        for (Table *table : {&table_, &tableWithCapsLock_})
            table->rearrangeSpecialJISCharacters();
}

KeyboardLayout::Table KeyboardLayout::makeTable(quint8 lock) const
{
    Table table;
    std::vector<std::optional<Keystroke>> deadKeys(data_->terminators.size() + 1);
    forEachTypingKey(lock, [&](const Layout::Key &key, Keystroke keystroke) {
        if (!key.text.isEmpty())
            table.add(key.text, {1, {keystroke}});
        else if (key.deadKeyState && !deadKeys.at(size_t(key.deadKeyState)))
            deadKeys[size_t(key.deadKeyState)] = keystroke;
    });
    // Only what no single keystroke types takes a dead key, and only one that can be pressed.
    forEachTypingKey(lock, [&](const Layout::Key &key, Keystroke keystroke) {
        for (const Layout::Composition &composition : key.compositions) {
            if (const auto deadKey = deadKeys.at(size_t(composition.state)))
                table.add(composition.text, {2, {*deadKey, keystroke}});
        }
    });
    for (const char16_t noBreakSpace : {u'\u00A0', u'\u202F'})
        if (table.pairs[noBreakSpace].count == 0)
            table.pairs[noBreakSpace] = table.pairs[u' '];
    return table;
}

template <class Visit>
void KeyboardLayout::forEachTypingKey(quint8 lock, Visit visit) const
{
    for (const quint8 modifiers : modifiersInOrder) {
        const Layout::KeyTable &table = data_->tables.at(data_->tableOfModifiers[modifiers | lock]);
        for (size_t keyCode = 0; keyCode < table.size(); ++keyCode) {
            if (!table[keyCode].isOnKeypad) // whose keys are commands to some programs
                visit(table[keyCode], Keystroke{modifiers, quint8(keyCode)});
        }
    }
}

void KeyboardLayout::Table::add(const QString &text, const KeystrokePair &pair)
{
    if (text.size() == 1) {
        KeystrokePair &known = pairs[text[0].unicode()];
        if (known.count == 0)
            known = pair;
    } else if (std::ranges::find(sequences, text, &Sequence::text) == sequences.end()) {
        sequences.push_back({text, pair});
    }
}

/// Moves the characters to where a JIS keyboard has them. Each step reads what none before it has changed.
void KeyboardLayout::Table::rearrangeSpecialJISCharacters()
{
    struct Step {
        char16_t target;
        char16_t source;
    };
    static constexpr Step steps[] = {
        {u')', u'('},  {u'(', u'*'},  {u'*', u'"'}, {u'"', u'@'}, {u'`', u'{'},
        {u'@', u'['},  {u'{', u'}'},  {u'[', u']'}, {u'~', u'+'}, {u'+', u':'},
        {u':', u'\''}, {u'\'', u'&'}, {u'&', u'^'}, {u'^', u'='}, {u'=', u'_'},
    };
    for (const Step &step : steps)
        pairs[step.target] = pairs[step.source];

    struct Moved {
        char16_t character;
        Keystroke keystroke;
    };
    static constexpr Moved moved[] = {
        {u'\u00A5', {0, 0x5D}}, {u'|', {Layout::Shift, 0x5D}},
        {u']', {0, 0x2A}},      {u'}', {Layout::Shift, 0x2A}},
        {u'\\', {0, 0x5E}},     {u'_', {Layout::Shift, 0x5E}},
    };
    for (const Moved &each : moved)
        pairs[each.character] = {1, {each.keystroke}};
}

QList<QByteArray> KeyboardLayout::characterTaskDataFromString(const QString &text, bool isCapsLockOn) const
{
    QList<QByteArray> result;
    for (qsizetype index = 0; index < text.size();)
        result += nextCharacterTaskData(text, index, isCapsLockOn);
    return result;
}

QByteArray KeyboardLayout::nextCharacterTaskData(QStringView text, qsizetype &index, bool isCapsLockOn) const
{
    const Table &table = isCapsLockOn ? tableWithCapsLock_ : table_;
    const QStringView rest = text.sliced(index);
    const bool isFirst = index == 0;
    const auto sequence = std::ranges::find_if(
        table.sequences, [&](const Sequence &each) { return rest.startsWith(each.text); });
    if (sequence != table.sequences.end()) {
        index += sequence->text.size();
        return recordsOf(sequence->pair, isFirst);
    }
    ++index;
    const char16_t unit = rest[0].unicode();
    const KeystrokePair &pair = table.pairs[unit == u'\n' ? u'\r' : unit];
    if (pair.count == 0)
        tellOfMissingCharacter();
    return recordsOf(pair, isFirst);
}

/// Once, or else each letter that is added to a text would bring another line.
void KeyboardLayout::tellOfMissingCharacter() const
{
    if (!hasToldOfMissingCharacter_.exchange(true))
        Platform::logLine(
            formatted("A text has characters that can't be typed with the keyboard layout %@", data_->name));
}

/// Programs need time to see a dead key before the key that it changes, and before it, to take in what was
/// typed: some keep letters for a moment, and mix them up with the accent.
QByteArray KeyboardLayout::recordsOf(const KeystrokePair &pair, bool isFirstOfText) const
{
    const struct {
        quint8 modifier;
        quint16 keyCode;
    } modifierKeys[] = {{Layout::Command, 0x37},
                        {Layout::Option, data_->optionKey}, // after Shift it may be the Compose key
                        {Layout::Shift, data_->shiftKey},
                        {Layout::Control, 0x3B}};

    QByteArray records;
    const auto add = [&](const VirtualDesktopTask &task) { records += recordOfTask(task)->bytes(); };
    const auto addModifiers = [&](const Keystroke &keystroke, quint16 action) {
        for (const auto &key : modifierKeys) {
            if (keystroke.modifiers & key.modifier)
                add(KeyboardTask{TaskType::Key, key.keyCode, action});
        }
    };

    constexpr quint8 returnKey = 0x24, tabKey = 0x30;
    const quint8 key = pair.keystrokes[0].keyCode;
    const bool isLetter = key != returnKey && key != tabKey;
    const quint64 pause = pair.count > 1 ? 200 : isLetter ? 0 : millisecondsToFollow;
    if (pause && !isFirstOfText)
        add(DelayTask{pause});
    for (int i = 0; i < pair.count; ++i) {
        const Keystroke &keystroke = pair.keystrokes[size_t(i)];
        const bool isDeadKey = i + 1 < pair.count;
        addModifiers(keystroke, 0);
        if (isDeadKey && keystroke.modifiers & ~Layout::Command)
            add(DelayTask{100});
        add(KeyboardTask{TaskType::Key, keystroke.keyCode, 0});
        if (isDeadKey)
            add(DelayTask{100});
        add(KeyboardTask{TaskType::Key, keystroke.keyCode, 1});
        addModifiers(keystroke, 1);
        if (isDeadKey)
            add(DelayTask{100});
    }
    if (pause)
        add(DelayTask{pause});
    return records;
}

QString KeyboardLayout::stringForRawKeyCode(quint64 usage, quint64 modifiers) const
{
    const quint64 modifierByte = modifiers >> 8 & 0xFF;
    if (usage > 0xFF || (modifiers & 0xFF) != 0 || modifierByte >= data_->tableOfModifiers.size())
        return {};
    const quint16 keyCode = virtualKeyCode(quint8(usage));
    if (keyCode >= Layout::keyCodes)
        return {};
    const Layout::Key &key = data_->tables.at(data_->tableOfModifiers[modifierByte])[keyCode];
    return key.deadKeyState ? data_->terminators.at(size_t(key.deadKeyState) - 1) : key.text;
}

bool KeyboardLayout::isLetter(quint8 usage) const
{
    const QString text = stringForRawKeyCode(usage, 0);
    return !text.isEmpty() && text[0].isPrint() &&
           std::ranges::none_of(data_->tables, [=](const Layout::KeyTable &table) {
               return table[virtualKeyCode(usage)].deadKeyState != 0;
           });
}

QString KeyboardLayout::layoutDescription() const
{
    QString text = data_->name + "\n";
    for (size_t number = 0; number < data_->tables.size(); ++number) {
        text += formatted("\nTable %lu, for the modifiers", number);
        for (size_t modifiers = 0; modifiers < data_->tableOfModifiers.size(); ++modifiers) {
            if (data_->tableOfModifiers[modifiers] == number)
                text += formatted(" 0x%02X", modifiers);
        }
        text += "\n";
        for (size_t keyCode = 0; keyCode < Layout::keyCodes; ++keyCode) {
            const Layout::Key &key = data_->tables[number][keyCode];
            if (key.text.isEmpty() && !key.deadKeyState)
                continue;
            text += formatted("0x%02X: %@", keyCode, printable(key.text));
            if (key.deadKeyState)
                text += formatted("dead key %d", key.deadKeyState);
            for (const Layout::Composition &composition : key.compositions)
                text += formatted(" %d:%@", composition.state, printable(composition.text));
            text += "\n";
        }
    }
    return text;
}
