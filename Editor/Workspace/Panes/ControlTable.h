#pragma once

#include "Devices/Controls/HIDElementValue.h"
#include "Kit/CellList.h"
#include "Kit/Deferred.h"

class QCheckBox;

/// A list of a device's controls, with a check box that makes it select the one that is being used. It then
/// has the keyboard and ignores all but the first letter of a name, since the device may be programmed to
/// type.
class ControlTable : public QWidget, ActivitySourceValueDelegate
{
public:
    using ElementTypes = std::vector<std::shared_ptr<ElementType>>;
    using SourceTest = std::function<bool(const HIDActivitySource &)>;

    ControlTable(const QString &name, std::vector<CellList::Column> columns, SourceTest isShownDevice);
    ~ControlTable() override;

    CellList &list() const { return *list_; }
    /// With a control for each row, or with none.
    void setRows(std::vector<CellList::Row> rows, ElementTypes controls);
    void stopFollowing();
    /// It names the selected control, and people go there as to a cell. The table must be its event filter.
    QWidget *nameField = nullptr;

private:
    bool eventFilter(QObject *, QEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    std::optional<bool> activitySourceValueShouldChange(ActivitySourceValue &value, qint64 from,
                                                        qint64 to) override;
    void activitySourceValueDidChange(ActivitySourceValue &value, qint64 from, qint64 to) override;
    void rebuildEventValues();
    void stopEvents();

    CellList *list_;
    QCheckBox *follows_;
    const SourceTest isShownDevice_;
    ElementTypes controls_;
    std::vector<std::shared_ptr<HIDElementValue>> values_;
    OnceAfterTurn rebuild_{[this] { rebuildEventValues(); }};
    Platform::Observations observations_;
};
