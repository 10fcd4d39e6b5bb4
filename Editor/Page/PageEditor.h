#pragma once

#include "Editor/Page/PageSelection.h"
#include "Editor/Page/Placement.h"
#include "Editor/Transfer/BlockTransfer.h"
#include "Platform/Clock.h"

class HIDDeviceAttributes;

/// Posted by the page when the user has deleted blocks of it.
extern const Platform::NotificationName ActionElementsDeleted;

/// A page as it is being edited: its selection, the part that is in sight, and what the commands do. It needs
/// no window. Points are the page's.
class PageEditor
{
public:
    PageEditor();

    const std::shared_ptr<ElementPage> &page() const { return page_; }
    void setPage(const std::shared_ptr<ElementPage> &page);

    PageSelection selection;
    QRectF visibleRect{0, 0, 800, 600};
    /// So large that the farthest block can be scrolled to the top left corner.
    QSizeF pageSize() const;

    /// The block under the point, or else the one whose note is.
    std::shared_ptr<ActionElement> blockAt(const QPointF &point) const;
    QString toolTipAt(const QPointF &point) const;
    /// A contextual click selects what it is on, and leaves a selection that it is in.
    void selectForMenuAt(const QPointF &point);

    /// The new block is attached to one that is near the point.
    bool doCreateElement(const ElementClass &blockClass, const QPointF &near);
    /// Adds the blocks where they are, and selects them.
    void doAdd(const IncomingBlocks &incoming, const QVariantMap &userInfo = {});
    /// Removes what is marked: the selected blocks, or a note.
    void doDelete();
    /// The picture shows the whole page or the selection, this with or without the wires that leave it.
    QMimeData *copy(bool picturesWholePage, bool picturesAllWires, qreal scale) const;
    /// Each paste of the same data lands a little lower.
    bool doPaste(const QMimeData &data);
    void clipboardChanged() { lastPasteOffset_ = {}; }

    bool canIsolateSelection() const;
    void doIsolateSelection();
    void doToggleEnabledState();

    /// Empty unless the primary block belongs to a virtual device that no longer exists.
    QString restoreVirtualDeviceTitle() const;
    void doRestoreVirtualDevice();

    /// Drops that follow another at once are echoes of it.
    bool acceptsDrops() const;
    void noteDrop();

private:
    const HIDDeviceAttributes *missingVirtualDevice() const;
    QPointF bestElementOriginToAttachToElementNearPoint(const QPointF &point,
                                                        const Placement &placement) const;

    std::shared_ptr<ElementPage> page_;
    QPointF lastPasteOffset_;
    std::optional<Platform::Moment> lastDropDate_;
    Platform::Observations observations_;
};

/// One drag over a page: what it brings, and where that would land.
class PageDrop
{
public:
    /// The grip is the pointer's place in the picture of the blocks; without one it is the middle.
    PageDrop(PageEditor &editor, const QMimeData &data, const std::optional<QPointF> &grip);

    bool isPossible() const { return placement_.has_value(); }
    /// Both move the blocks to where they would land.
    void movePointerTo(const QPointF &pointer, bool snaps);
    void moveToDefaultLocation();
    const Blocks &blocks() const { return incoming_.blocks(); }
    /// Once.
    bool perform();

private:
    PageEditor &editor_;
    IncomingBlocks incoming_;
    std::optional<Placement> placement_;
    QPointF grip_;
    QPointF cornerToPrimary_;
};
