#pragma once

#include "Basics/Localizers.h"
#include "Devices/Types/DeviceTypesController.h"
#include "Editor/Workspace/CategoryController.h"
#include "Kit/Deferred.h"

class QListWidget;

/// The category of the device types: a row for each kind of device that the user has met or imported.
class ControllersController final : public CategoryController
{
public:
    explicit ControllersController(Host &host);
    ~ControllersController() override;

    QString title() const override { return localized("Device Types"); }
    QWidget *listView() const override;
    void fillActionMenu(QMenu &menu) override;
    void becomeCurrentController() override;

    bool canExportCurrentSelection() const override { return !selectedDeviceTypes().empty(); }
    QString defaultExportFilename() const override;
    QVariantMap scratchpadDictionary(bool everything, const QString &userDescription) const override;

    /// Selects the types that an undo has just brought back.
    void selectReturned();

private:
    DeviceTypeVersions selectedDeviceTypes() const;
    void reload();
    void showSelection();
    void deleteSelection();
    void copyIdentifier() const;

    std::unique_ptr<QListWidget> list_;
    DeviceTypeVersions rows_;
    OnceAfterTurn reload_{[this] { reload(); }};
    Platform::Observations observations_;
};
