#pragma once

#include <QString>

/// Elements refer to each other by 64-bit identifiers: the microseconds from 1970-06-21 12:15 UTC to their
/// creation, times 256. The low byte is 0 in an element's own; its connection points count there.

/// A new identifier, greater than all that this process made before. Identifiers in the future lie a hundred
/// years ahead, where they never meet those that the user's own elements will get.
quint64 generateIdentifier(bool inFuture = false);

/// Seconds since the moment that identifiers count from; never below 0.
double secondsSinceReferenceDate();

/// The stored form. `Platform::identifierValue` reads it.
QString vxwStringWithElementIdentifier(quint64 identifier);
