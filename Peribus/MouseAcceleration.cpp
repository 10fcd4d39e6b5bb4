#include "Peribus/MouseAcceleration.h"

#include "Platform/Machine.h"
#include "Platform/PropertyLists/Values.h"
#include "Platform/Services.h"

#include <algorithm>
#include <cstdlib>

using namespace Platform;

QVariant hidSystemProperty(const QString &key)
{
    const auto services = Machine::current().services().matching({{"IOProviderClass", "IOHIDSystem"}});
    if (services.empty())
        return {};
    const QVariant value = services.front()->property(key);
    return value.isValid() ? value : services.front()->property("HIDParameters").toMap().value(key);
}

qint32 hidMouseAcceleration()
{
    constexpr qint32 usual = 0xB000;
    const QVariant value = hidSystemProperty("HIDMouseAcceleration");
    return isNumber(value) ? intValue(value).value_or(usual) : usual;
}

int hidMouseAccelerationIndex()
{
    const auto distance = [acceleration = qint64(hidMouseAcceleration())](qint32 value) {
        return std::abs(value - acceleration);
    };
    return int(std::ranges::min_element(hidMouseAccelerationValues, {}, distance) -
               hidMouseAccelerationValues.begin());
}
