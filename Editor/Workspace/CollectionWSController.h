#pragma once

#include "Platform/Object.h"

#include <QWidget>

#include <functional>
#include <optional>

class ActionElement;
class QMimeData;

/// The pane at the right of the main window, made for one selected object and dropped with its selection.
/// This base is the empty pane, for what has none of its own.
class CollectionWSController : public QWidget
{
public:
    using Topic = std::shared_ptr<Platform::Object>;

    /// In the class that shows such an object.
    static CollectionWSController *controllerFor(const Topic &topic);

    explicit CollectionWSController(Topic topic);

    const Topic &topic() const { return topic_; }
    /// What stands above the pane: a title in bold, and a state after it.
    virtual QString title() const;
    virtual QString stateText() const;

    /// The pane has its place in the window, or something that it shows has changed.
    virtual void refreshViews() {}
    /// The pane leaves the window now, and is deleted after the turn.
    virtual void willBeReleased() {}

    /// For panes that take blocks. Without a place in the pane they land where there is room.
    virtual bool acceptBlocks(const QMimeData &, const std::optional<QPoint> & /*globalPosition*/)
    {
        return false;
    }
    virtual void pasteBlocks() {}
    /// Scrolls to where they are, or were until just now. All are on the page. Those that still are get
    /// selected, unless one is.
    virtual void showReplayed(const std::vector<std::shared_ptr<ActionElement>> &) {}
    /// Set by the window, which finds a place for blocks and devices that the pane can't take itself.
    std::function<void(const QMimeData &, const QPoint &globalPosition)> passOnDrop;

protected:
    /// Makes the view all that is in the pane.
    void setContent(QWidget *view);

private:
    Topic topic_;
};
