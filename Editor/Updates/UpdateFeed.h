#pragma once

#include "Basics/VXVersionNumber.h"

#include <QMap>
#include <QUrl>

#include <optional>
#include <vector>

/// The list of releases that the maker publishes: RSS, with an item for each.
///
///     <item>
///       <enclosure url="https://…" vx:version="4.6"/>
///       <vx:arch>x86_64</vx:arch> <vx:minversion>4.0</vx:minversion>
///     </item>
namespace UpdateFeed
{

struct Item {
    QString version;
    QUrl address; ///< of its enclosure, or else its link
    QMap<QString, QString> properties;
};

/// Nothing when the data is no feed, or not a whole one.
std::optional<std::vector<Item>> itemsIn(const QByteArray &data);

/// The highest of those that fit this machine and may follow the running version, be it newer or not.
std::optional<Item> bestValidUpdate(const std::vector<Item> &items, const VXVersionNumber &running);

} // namespace UpdateFeed
