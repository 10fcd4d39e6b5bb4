#pragma once

#include <QVariant>

class QMimeData;

/// What the clipboard, a drag or somebody's file brings goes through here before anything is made of it. The
/// settings of each element are checked by its class; here is what no element can see for itself.
namespace CheckedReader
{

/// What the data holds under the type. Empty unless it is of that kind and of a plausible size.
QVariantMap dictionaryIn(const QMimeData &data, const QString &type);
QVariantList arrayIn(const QMimeData &data, const QString &type);

/// Whether a page can be that large. False also for what is no number.
bool isPlausible(double coordinate);

/// The dictionaries of blocks, or of pages, groups and devices. Left out, at any depth, are those whose
/// identifier came before, and blocks that lie beyond any page.
QVariantList soundElements(const QVariantList &dictionaries);

} // namespace CheckedReader
