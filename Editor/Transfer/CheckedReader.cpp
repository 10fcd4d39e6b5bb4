#include "Editor/Transfer/CheckedReader.h"

#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/PropertyLists/Values.h"
#include "Programming/Page/ActionElement.h"

#include <QMimeData>

#include <cmath>

using namespace Platform;

namespace CheckedReader
{

namespace
{

QVariant valueIn(const QMimeData &data, const QString &type)
{
    constexpr qsizetype mostBytes = 64 << 20;
    const QByteArray bytes = data.data(type);
    return bytes.size() <= mostBytes ? propertyListFromData(bytes).value_or(QVariant()) : QVariant();
}

bool isOnPage(const QVariant &place)
{
    const QPointF point = pointFromString(place.toString());
    return isPlausible(point.x()) && isPlausible(point.y());
}

bool isSound(const QVariantMap &element, QSet<quint64> &taken)
{
    if (!isOnPage(element["Location"]) || !isOnPage(element["Note"].toMap().value("Offset")))
        return logFailed("isOnPage(element)");
    // A virtual device goes by its serial number.
    QSet<quint64> own;
    for (const char *key : {"Identifier", "SerialNumber"})
        if (const auto identifier = identifierValue(element[key]))
            own << *identifier;
    if (taken.intersects(own))
        return logFailed("isUnique(identifier)");
    taken += own;
    return true;
}

QVariantList soundElements(const QVariantList &dictionaries, QSet<quint64> &taken)
{
    QVariantList sound;
    for (const QVariant &each : dictionaries) {
        QVariantMap element = each.toMap();
        if (element.isEmpty() || !isSound(element, taken))
            continue;
        for (const char *key : {"Pages", "Elements"})
            if (const QVariant children = element.value(key); isArray(children))
                element[key] = soundElements(children.toList(), taken);
        sound << element;
    }
    return sound;
}

} // namespace

QVariantMap dictionaryIn(const QMimeData &data, const QString &type)
{
    const QVariant value = valueIn(data, type);
    if (!isDictionary(value))
        logNotA(qPrintable(type), "dictionary");
    return value.toMap();
}

QVariantList arrayIn(const QMimeData &data, const QString &type)
{
    const QVariant value = valueIn(data, type);
    if (isArray(value))
        return value.toList();
    logNotA(qPrintable(type), "array");
    return {};
}

bool isPlausible(double coordinate) { return std::abs(coordinate) <= 1e6; }

QVariantList soundElements(const QVariantList &dictionaries)
{
    QSet<quint64> taken;
    return soundElements(dictionaries, taken);
}

} // namespace CheckedReader
