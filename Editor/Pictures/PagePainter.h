#pragma once

#include "Editor/Pictures/ValueIcons.h"
#include "Programming/Page/ActionElement.h"

class QPainter;

using Blocks = std::vector<std::shared_ptr<ActionElement>>;

/// A wire whose end the user is dragging.
struct LooseWire {
    const OutputConnection *output;
    QPointF end;
    const InputConnection *pulledFrom; ///< shown as free meanwhile; may be null
};

/// Paints one frame of blocks, with a painter whose coordinates are the page's. What lies outside the area
/// costs next to nothing.
class PagePainter
{
public:
    struct Options {
        bool includeSelectionHighlight = false;
        bool isActive = true; ///< the page has the focus
        /// Whether wires to blocks that are not painted show.
        bool drawSingleEndedConnections = true;
        std::optional<LooseWire> looseWire = {};
    };

    PagePainter(QPainter &painter, qreal scale, const Blocks &blocks, const QRectF &area,
                const Options &options);

    /// All of the following, in their order.
    void drawElements();

    void drawNotes();
    void drawBodies();
    void drawWires();
    void drawValues();
    void drawLooseWire();

    /// The page's colour and its grid, as the user's settings want them.
    static void drawBackground(QPainter &painter, const QRect &area, bool isEnabled,
                               std::optional<bool> showsGrid = {});
    static QColor backgroundColor(bool isEnabled);

private:
    void drawWire(const QLineF &line, const QColor &color);
    void drawValue(const SingleConnection &point);
    bool showsWireTo(const InputConnection &input) const;

    QPainter &painter_;
    qreal scale_;
    const Blocks &blocks_;
    QRectF area_;
    Options options_;
    std::vector<const ActionElement *> near_; ///< the blocks that may touch the area, from top to bottom
    QSet<const ActionElement *> painted_;     ///< only where single-ended wires are left out
    InputOutputImages values_;
};

/// With their connection points and notes.
QRectF boundsOfChildren(const Blocks &blocks);
/// All that changes when the block moves: glow, values, wires, note and leader.
QRectF areaDrawnFor(const ActionElement &block);
/// The point's icon, and a long number on it.
QRectF areaDrawnFor(const SingleConnection &point);
