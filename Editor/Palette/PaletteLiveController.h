#pragma once

#include "Editor/Capture/ControlListener.h"
#include "Editor/Capture/LiveEventsController.h"
#include "Editor/Palette/PalettePanels.h"
#include "Kit/Deferred.h"

class QPushButton;

/// The controls that the user has just used, the latest on top, as many as fit.
///
/// It hears of each event before the programming has acted on it. So it only takes a note, and brings the
/// list up to date once a frame.
class PaletteLiveController : public PaletteContentController
{
public:
    PaletteLiveController();
    ~PaletteLiveController() override;

    /// It listens only while it is its window's panel.
    void setActive(bool isActive);

private:
    class Row;
    /// Equal devices share their element types.
    struct Control {
        std::shared_ptr<HIDActivitySource> source;
        std::shared_ptr<ElementType> type;
        bool operator==(const Control &) const = default;
    };

    void setCapturing(bool isCapturing);
    void handleEvent(const UsedControl &used);
    void note(const Control &control);
    Row &rowAt(int index) const;
    int indexOf(const Control &control) const;
    void positionEventViews();
    void dropStaleRows();

    QPushButton *const captureButton_;
    std::vector<Control> used_; ///< since the last frame, the latest last
    bool isActive_ = false;
    bool userSelectedItem_ = false;
    bool isArranging_ = false;
    LiveEventsController liveEventsController_;
    ControlListener listener_{ControlListener::WatchedPads,
                              [this](const UsedControl &used) { handleEvent(used); }};
    OnceAFrame frame_{[this] { positionEventViews(); }};
};
