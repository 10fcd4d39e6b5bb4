#include "Fuzzer.h"

#include "Devices/Types/DeviceType.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"

using namespace Platform;

namespace
{

QVariantMap control(int typeID, const QVariantMap &decoder)
{
    QVariantMap dictionary = {{"TypeID", typeID},      {HIDElementCookieKey, 4},
                              {HIDElementTypeKey, 1},  {HIDElementUsagePageKey, 9},
                              {HIDElementUsageKey, 1}, {HIDElementNameKey, "Button"},
                              {"UserClass", "Axis"},   {"StandardClass", "ButtonElement"}};
    dictionary.insert(decoder);
    return dictionary;
}

} // namespace

QByteArrayList validInputs()
{
    const QVariantMap decoders = {
        {"a", control(-1, {{"ArrayElementSize", 16}, {"RequisiteValue", 4}})},
        {"b", control(-2, {{"MaskData", QByteArray(6, 'a')}, {"ValueData", QByteArray(6, 'a')}})},
        {"c", control(-3, {{"BigEndian", true}, {"Offset", 12}, {"Signed", true}, {"Size", 32}})},
    };
    const QVariantMap type = {
        {HIDDeviceVendorIDKey, 1},  {HIDDeviceProductIDKey, 2},
        {HIDDeviceUsagePageKey, 1}, {HIDDeviceUsageKey, 2},
        {HIDDeviceMaxCookieKey, 4}, {HIDElementCookieKey, QVariantMap{{"4", control(4, {})}}},
        {"UserTitle", "Mouse"},     {"NonStandardCookies", decoders}};
    return {*dataFromPropertyList(type)};
}

/// What could be read decodes any value, and is the same when it is read again.
void use(const QByteArray &input)
{
    LogCapture log;
    const QVariant dictionary = propertyListFromData(input).value_or(QVariant());
    const auto type = DeviceType::withDictionary(dictionary.toMap(), 410);
    if (!type)
        return;
    for (const auto &control : type->allElementTypes())
        for (const QByteArray &bytes : {QByteArray(), QByteArray(1, 'a'), QByteArray(7, 'a')})
            control->valueFromEvent({{.cookie = 4, .integer = -1, .bytes = bytes}});
    const QVariantMap stored = type->dictRepresentation();
    if (DeviceType::withDictionary(stored, 410)->dictRepresentation() != stored)
        std::abort();
}
