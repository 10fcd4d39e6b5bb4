#pragma once

#include "Platform/Folders.h"

#include <algorithm>

/// The path with the user's home folder written as "~", also when it spells that folder in other letter case.
QString vx_stringByAbbreviatingWithTildeInPath(const QString &path);

/// For texts that leave the machine. Log lines need no call: they are made so when they are written.
inline QString vx_stringByAnonymizingPaths(const QString &text)
{
    return Platform::Folders::anonymized(text);
}

/// What two lists begin with in common: of two chains of containers, those that hold both.
template <class List>
List vx_arrayInCommonWithArray(const List &one, const List &other)
{
    return List(one.begin(), std::mismatch(one.begin(), one.end(), other.begin(), other.end()).first);
}
