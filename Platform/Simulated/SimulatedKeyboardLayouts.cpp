#include "Platform/Simulated/SimulatedKeyboardLayouts.h"

#include <span>

namespace Platform
{

namespace
{

using Data = KeyboardLayoutData;

struct Row {
    quint8 firstKeyCode;
    const char *plain;
    const char *shifted;
};
/// Virtual key codes are in no order, but neighbours in the table are.
constexpr Row rows[] = {
    {0x00, "asdfhgzxcv", "ASDFHGZXCV"},
    {0x0B, "bqweryt123465=97-80]ou[ip\rlj'k;\\,/nm.\t `\b", "BQWERYT!@#$^%+(&_*)}OU{IP\rLJ\"K:|<?NM>\t ~\b"},
    {0x35, "\x1B", "\x1B"},
};
constexpr Row keypadRows[] = {
    {0x41, ".", "."},     {0x43, "*", "*"}, {0x45, "+", "+"},
    {0x4B, "/\r", "/\r"}, {0x4E, "-", "-"}, {0x51, "=01234567", "=01234567"},
    {0x5B, "89", "89"},
};

struct DeadKey {
    quint8 keyCode;
    char16_t accent;
    const char16_t *plain;
    const char16_t *accented;
};
constexpr DeadKey deadKeys[] = {
    {0x32, u'`', u"aeiouAEIOU ", u"àèìòùÀÈÌÒÙ`"},   {0x0E, u'´', u"aeiouyAEIOUY ", u"áéíóúýÁÉÍÓÚÝ´"},
    {0x22, u'^', u"aeiouAEIOU ", u"âêîôûÂÊÎÔÛ^"},   {0x2D, u'~', u"anoANO ", u"ãñõÃÑÕ~"},
    {0x20, u'¨', u"aeiouyAEIOU ", u"äëïöüÿÄËÏÖÜ¨"},
};

/// The first four are numbered by the bits for shift and caps lock.
enum Table : quint8 { Plain, Shifted, Locked, LockedAndShifted, WithOption };

void addRows(Data &data, std::span<const Row> added, bool isOnKeypad)
{
    for (const Row &row : added) {
        for (size_t i = 0; row.plain[i]; ++i) {
            const Data::Key plain{isOnKeypad, QString(QChar(row.plain[i])), 0, {}};
            const Data::Key shifted{isOnKeypad, QString(QChar(row.shifted[i])), 0, {}};
            const size_t keyCode = row.firstKeyCode + i;
            const bool isLetter = QChar(row.plain[i]).isLetter();
            data.tables[Plain][keyCode] = plain;
            data.tables[Shifted][keyCode] = shifted;
            data.tables[Locked][keyCode] = isLetter ? shifted : plain;
            data.tables[LockedAndShifted][keyCode] = isLetter ? plain : shifted;
        }
    }
}

Data makeUS()
{
    Data data;
    data.name = "U.S.";
    data.showsANSIKeyboard = true;
    data.tables.resize(WithOption + 1);
    for (quint8 modifiers = 0; modifiers < Data::modifierBytes; ++modifiers)
        data.tableOfModifiers[modifiers] = modifiers & (Data::Option | Data::Control)
                                               ? WithOption
                                               : (modifiers & (Data::Shift | Data::CapsLock)) / Data::Shift;
    addRows(data, rows, false);
    addRows(data, keypadRows, true);
    return data;
}

Data makeUSWithDeadKeys()
{
    Data data = makeUS();
    data.name = "U.S. with dead keys";
    int state = 0;
    for (const DeadKey &deadKey : deadKeys) {
        data.tables[WithOption][deadKey.keyCode].deadKeyState = ++state;
        data.terminators.emplace_back(QChar(deadKey.accent));
        for (const Table table : {Plain, Shifted, Locked, LockedAndShifted}) {
            for (Data::Key &key : data.tables[table]) {
                const qsizetype index =
                    key.text.isEmpty() ? -1 : QStringView(deadKey.plain).indexOf(key.text);
                if (index >= 0)
                    key.compositions.push_back({state, QString(QChar(deadKey.accented[index]))});
            }
        }
    }
    return data;
}

} // namespace

std::shared_ptr<const Data> SimulatedKeyboardLayouts::us()
{
    static const auto layout = std::make_shared<const Data>(makeUS());
    return layout;
}

std::shared_ptr<const Data> SimulatedKeyboardLayouts::usWithDeadKeys()
{
    static const auto layout = std::make_shared<const Data>(makeUSWithDeadKeys());
    return layout;
}

void SimulatedKeyboardLayouts::choose(std::shared_ptr<const Data> layout)
{
    current_ = std::move(layout);
    if (handler_)
        handler_();
}

} // namespace Platform
