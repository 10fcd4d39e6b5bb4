#include "Basics/CorvaneResources.h"

#include "Basics/VXVersionNumber.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"
#include "Platform/TextFormat.h"

using namespace Platform;

QString CorvaneResources::osArchitecture() { return "x86_64"; }

QString CorvaneResources::gxVersionNumberAsStringTruncatingZeros(bool truncate)
{
    const auto version = VXVersionNumber::versionNumberFromMainBundle();
    if (!truncate || version.patchVersion > 0)
        return formatted("%d.%d.%d", version.majorVersion, version.minorVersion, version.patchVersion);
    if (version.minorVersion > 0)
        return formatted("%d.%d", version.majorVersion, version.minorVersion);
    return formatted("%d", version.majorVersion);
}

const Class *CorvaneResources::classObjectWithName(const QString &name, const Class *base)
{
    if (name.isEmpty())
        logFailed("name.length");
    else if (!base)
        logNil("base");
    else if (const Class *found = classNamed(name); found && found->isKindOf(*base))
        return found;
    return nullptr;
}

std::vector<const Class *> CorvaneResources::subclassesOfClass(const Class *base)
{
    std::vector<const Class *> classes = allClasses();
    std::erase_if(classes, [&](const Class *one) { return !base || one == base || !one->isKindOf(*base); });
    return classes;
}

QVariantList CorvaneResources::dictionariesInArray(const QVariantList &dictionaries, const QString &text,
                                                   const QString &key)
{
    QVariantList result;
    for (const QVariant &dictionary : dictionaries) {
        const QVariant value = dictionary.toMap().value(key);
        if (isString(value) && value.toString() == text)
            result.append(dictionary);
    }
    return result;
}
