#pragma once

#include "Editor/Shared/Docks.h"

#include <memory>

class PaletteContentController;
class PaletteLiveController;
class PaletteObjectController;
class PaletteSourceController;
class QComboBox;
class QStackedLayout;

/// A palette, from which the user drags blocks and controls onto pages, and configurations into the outline.
class PaletteWindowController : public PaletteDock
{
public:
    /// Makes the palettes of the last run, and offers the commands that show them.
    static std::unique_ptr<DockList> restoreAll(QWidget *mainWindow);

    explicit PaletteWindowController(QWidget *mainWindow);

    QSize sizeHint() const override { return {256, 640}; }
    QVariantMap stateToRestore() const override;
    void restoreWindowState(const QVariantMap &state) override;
    /// 1 shows the devices, 10 the controls that are used, the others a category of the block catalogue.
    void showContent(int tag) override;

private:
    void closeEvent(QCloseEvent *event) override;

    QComboBox *const popUp_;
    QStackedLayout *const panels_;
    PaletteSourceController *const sources_;
    PaletteObjectController *const objects_;
    PaletteLiveController *const live_;
};
