#pragma once

#include "Editor/Pictures/PagePainter.h"

#include <QPixmap>

class ElementPage;

/// Pictures of blocks and pages for places other than the page itself. The scale is that of the screen which
/// shows them.

/// A block as palettes, menus and drags show it: with stubs in place of values.
QPixmap blockPicture(const ElementImageBuilder &face, qreal scale);
/// The same for the block that the dictionary describes; a device's control shows the names that it has now.
QPixmap blockPicture(const QVariantMap &dictionary, qreal scale);
/// The picture as it hangs on the pointer, and lets through what a page shows of the drop.
QPixmap dragPicture(const QPixmap &picture, double opacity = 0.5);
/// The page made small enough to fit the size; none for a page without blocks.
QPixmap pagePreview(const ElementPage &page, const QSize &size, qreal scale);
/// Blocks with their notes and the wires between them. The picture's corner is that of `boundsOfChildren`,
/// less the room for a glow when there is one. Where it would be huge, it gets fewer pixels.
QImage imageOfChildren(const Blocks &blocks, qreal scale, const PagePainter::Options &options);
