#pragma once

#include "Programming/ElementImageBuilder.h"

#include <QPixmap>

class ElementPage;

/// Pictures of blocks and pages for places other than the page itself. The scale is that of the screen which
/// shows them.

/// A block as palettes, menus and drags show it: with stubs in place of values.
QPixmap blockPicture(const ElementImageBuilder &face, qreal scale);
/// The page made small enough to fit the size.
QPixmap pagePreview(const ElementPage &page, const QSize &size, qreal scale);
