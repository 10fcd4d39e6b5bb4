#pragma once

#include "Programming/Tree/CorvaneElement.h"

/// The blocks that users can add, as the page's menu and the palette list them.
namespace BlockCatalogue
{

/// What the palette says of a block's output.
struct Values {
    std::optional<ConnectionType> type = {};
    std::optional<std::pair<qint32, qint32>> range = {};
};

struct Entry {
    const char *className;
    KnownText title = {};
    KnownText description = {};
    Values values = {};
};

struct Category {
    KnownText menuTitle;
    /// Its number in the palette's pop-up; 0 for the blocks of devices, which the palette lists by device.
    int tag;
    std::vector<Entry> entries;
};

const std::vector<Category> &categories();
/// Null, after a line in the log, when no block has such a class.
const ElementClass *classNamed(const char *className);

} // namespace BlockCatalogue
