#include "Simulator/KeyNames.h"

#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Peribus/HIDNameFinder.h"

#include <QRegularExpression>

namespace
{

constexpr quint32 keyboardPage = 7;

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

    bool isKey = false; ///< that a keyboard has
    quint32 usage = 0;
    QString before;
    QString action;
    quint32 flags = 0;
};

} // namespace

QString withKeyName(const QString &event)
{
    const KeyEventText key(event);
    return key.isKey
               ? key.before + HIDNameFinder::sharedNameFinder().nameForUsagePage(keyboardPage, key.usage) +
                     ' ' + key.action
               : event;
}

QString textTypedBy(const QString &event)
{
    const KeyEventText key(event);
    if (!key.isKey || key.action == "up")
        return {};
    using Layout = Platform::KeyboardLayoutData;
    constexpr quint32 shiftAndOption = Layout::Shift | Layout::Option;
    return KeyboardLayoutController::stringForRawKeyCode(key.usage, (key.flags >> 16 & shiftAndOption) << 8);
}
