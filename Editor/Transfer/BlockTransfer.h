#pragma once

#include "Editor/Pictures/PagePainter.h"

class QMimeData;

inline const QString ActionElementsArchivedElementPboardType = "ActionElementsArchivedElementPboardType";

/// Blocks on their way to a page, from a menu, the clipboard or a drag. Whatever is not as we write it gives
/// none.
class IncomingBlocks
{
public:
    static IncomingBlocks newBlock(const QVariantMap &dictionary);
    static IncomingBlocks fromClipboard(const QMimeData &data);
    /// A new block, copies, the first of some files or an address, whichever it offers first.
    static IncomingBlocks fromDrag(const QMimeData &data);

    bool isEmpty() const { return blocks_.empty(); }
    /// The primary one comes first.
    const Blocks &blocks() const { return blocks_; }
    /// The page that holds copies and their wires until they arrive; null for a new block.
    ElementPage *scratchPage() const { return scratchPage_.get(); }

    QPointF location() const { return blocks_.front()->locationInWorkspace(); }
    /// The others keep their distance from the primary one.
    void moveTo(const QPointF &location) const;

private:
    static IncomingBlocks copies(const QVariantMap &pageForm);

    Blocks blocks_;
    std::shared_ptr<ElementPage> scratchPage_;
};

/// What the clipboard gets of blocks that are on a page, and what a drag of copies carries.
QMimeData *clipboardDataFor(const Blocks &blocks, const QImage &picture);
QMimeData *duplicationDataFor(const Blocks &blocks, const QImage &picture);
