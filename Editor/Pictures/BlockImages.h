#pragma once

#include "Programming/Page/ElementImageBuilder.h"

#include <QImage>

class ActionElement;
class QPainter;

/// The pictures that a page puts its blocks together from. Blocks with equal faces share them.
namespace BlockImages
{

inline constexpr int width = 180;
inline constexpr int bodyHeight = 28;
inline constexpr int heightWithInputs = 33;
/// How far the glow reaches beyond the block on every side.
inline constexpr int glowMargin = 8;

struct Colors {
    QColor start, end;
};
Colors colorsOf(BlockColors family);

/// What the block says of itself, with the icon of its own device, which only the editor knows.
ElementImageBuilder faceOf(const ActionElement &block);
/// Body, stubs, icon and titles; a selected block's rim is white.
QImage compositeImage(const ElementImageBuilder &face, bool withSelectionHighlight, qreal scale);
/// The light that tells whether the block's modifiers are as it requires, for the picture with that corner.
/// Blocks that can't depend on modifiers have none.
void drawModifierStatus(QPainter &painter, const ActionElement &block, const QPointF &corner, qreal scale);
/// The accent colour while the page has the focus, otherwise grey.
QColor selectionColor(bool isActive);
QImage selectionGlowImage(const ElementImageBuilder &face, bool isActive, qreal scale);

} // namespace BlockImages
