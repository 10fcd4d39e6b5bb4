#pragma once

#include "Platform/Object.h"

#include <QVariant>

/// Look-ups that several parts of the program share.
namespace CorvaneResources
{

/// The processor architecture that updates are offered for.
QString osArchitecture();

/// The build's version, such as "4.5.0"; truncated, "4.5".
QString gxVersionNumberAsStringTruncatingZeros(bool truncate);

/// The class of exactly that name if it is the base or descends from it, else null. Names come from files.
const Platform::Class *classObjectWithName(const QString &name, const Platform::Class *base);

/// All that descend from the base, without the base itself.
std::vector<const Platform::Class *> subclassesOfClass(const Platform::Class *base);

/// Those dictionaries of the array that hold the text under the key.
QVariantList dictionariesInArray(const QVariantList &dictionaries, const QString &text, const QString &key);

} // namespace CorvaneResources
