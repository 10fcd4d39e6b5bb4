#pragma once

class ActionElement;
class ElementPage;
class QRectF;
class SingleConnection;

/// What the model tells the view that shows a page. The editor implements it; the windowless program has
/// none.
class Workspace
{
public:
    virtual ~Workspace() = default;

    /// How many pages are shown in windows. With none, no value has to be drawn.
    static inline int shownPages = 0;

    virtual void setNeedsDisplayInRect(const QRectF &workspaceRect) = 0;
    /// A point shows another value.
    virtual void connectionChanged(const SingleConnection &connection) = 0;
    /// A block's size, place or points changed, and with them the areas of its tool tips.
    virtual void elementChanged(const ActionElement &element) = 0;
};
