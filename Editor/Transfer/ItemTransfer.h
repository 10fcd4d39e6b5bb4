#pragma once

#include "Editor/Shared/ProgrammingItems.h"

#include <QMimeData>

inline const QString ElementCollectionsArchivedElementPboardType =
    "ElementCollectionsArchivedElementPboardType";
inline const QString ElementCollectionIdentifiersPboardType = "ElementCollectionIdentifiersPboardType";
inline const QString GroupPageControllerDragPboardType = "GroupPageControllerDragPboardType";
/// The dictionary of a new driver configuration, from the palette.
inline const QString ControllerPageAttributesPboardType = "com.halvex.uti.Gantrix.ControllerPageAttributes";

/// Where in the programming something is dropped.
struct DropPlace {
    ProgrammingItems::Item item;           ///< the root group for the outline's background
    std::optional<size_t> childIndex = {}; ///< between its children, or else onto it
};

/// Items on the clipboard and in drags. What is read is checked, and anything else than expected gives
/// nothing.
namespace ItemTransfer
{

/// Seconds that a drag must rest on a row or a tile until that opens.
inline constexpr double springDelay = 0.75;

/// What a drag is to the outline and the tiles. One from the outline may offer a block too, for pages.
enum Content { Nothing, OutlineItems, Device, Blocks };
Content contentOf(const QMimeData &data);

std::unique_ptr<QMimeData> dragData(const ProgrammingItems::Items &items);
/// Those that are still in the programming.
ProgrammingItems::Items draggedItems(const QMimeData &data);
/// A new driver configuration for the dragged device, or null.
ProgrammingItems::Item configurationFrom(const QMimeData &data);

enum Origin { Copied, Cut };
void copyToClipboard(const ProgrammingItems::Items &items, Origin origin = Copied);
bool clipboardHasItems();
bool clipboardHasCutItems();
bool clipboardHasBlocks();
QVariantList archiveOnClipboard();

} // namespace ItemTransfer
