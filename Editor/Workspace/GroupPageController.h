#pragma once

#include "Editor/Pictures/PagePainter.h"
#include "Editor/Shared/TreeObserver.h"
#include "Editor/Workspace/CategoryController.h"
#include "Editor/Workspace/GroupPageOutline.h"
#include "Editor/Workspace/ItemCommands.h"
#include "Platform/UndoManager.h"

/// The category of the programming: its outline, and what selecting, commands and drops do there.
class GroupPageController final : public CategoryController, ItemCommands, GroupPageOutline::Delegate
{
public:
    /// The commands that make new items are offered in all of `workspace`.
    GroupPageController(Host &host, QWidget &workspace);

    QString title() const override { return localized("Programming"); }
    GroupPageOutline *listView() const override { return outline_.get(); }
    void fillActionMenu(QMenu &menu) override { fillMenu(menu); }
    void becomeCurrentController() override;
    void resignCurrentController() override;

    bool canExportCurrentSelection() const override { return !chosenItems().empty(); }
    QString defaultExportFilename() const override;
    QString missingFromSelection() const override;
    QVariantMap scratchpadDictionary(bool everything, const QString &userDescription) const override;

    void showImported(const Items &items);
    /// Shows what an undo or redo has changed, and turns away from what is shown only where it must.
    void showReplayed(const Platform::UndoManager::Targets &targets);
    /// Finds a place for blocks or a device that were dropped on a part of the window that can't take them.
    void dropOnWindow(const QMimeData &data, const QPoint &globalPosition);

private:
    Items chosenItems() const override;
    Group shownGroup() const override { return RootGroup::defaultRootGroup(); }
    Group parentForNewElement() const override;
    void didChangeItems(const Items &added) override;
    void didAddVirtualDevice(const Item &added) override;

    void outlineSelectionDidChange() override;
    void toggleEnabledState(const Item &item) override;
    void toggleDebugState(const Item &item) override;
    void fillMenu(QMenu &menu) override;
    Qt::DropAction validateDrop(const QMimeData &data, const DropPlace &place) override;
    bool acceptDrop(const QMimeData &data, const DropPlace &place) override;

    void offerCommands(QWidget &workspace);
    void select(const Items &items);
    void showSelection();
    void followProgramming();
    void followSelection();
    void followReplays();
    bool canPasteBlocks() const;
    bool dropBlocks(const QMimeData &data, const Item &item, const std::optional<QPoint> &globalPosition);

    std::unique_ptr<GroupPageOutline> outline_;
    Items shownSelection_; ///< as the pane and the inspectors last heard of it
    bool isAnnouncing_ = false;
    /// By the undo or redo that is under way, which itself knows only whom it asks to change.
    struct {
        Items moved; ///< also what came or went
        Blocks rewired;
        Platform::UndoManager::Targets requiring; ///< other Modifiers than before
    } replayed_;
    TreeObserver tree_{[this] { followProgramming(); }};
    Platform::Observations observations_;
};
