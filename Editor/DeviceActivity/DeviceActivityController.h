#pragma once

#include "Devices/HIDEventHandler.h"
#include "Kit/Deferred.h"
#include "Platform/Notifications.h"

#include <QWidget>

class DeviceCoordinator;
class QCheckBox;
class QComboBox;
class QPlainTextEdit;

/// Shows what one device really sends: a line for each event, the newest first.
class DeviceActivityController : public QWidget
{
public:
    explicit DeviceActivityController(QWidget *mainWindow);

private:
    struct Listener;
    void closeEvent(QCloseEvent *event) override;
    void rebuildDeviceMenu();
    void doSelectDevice();
    void doClearOutput();
    void handleEvent(const HIDValueEvent &event, const HIDElement &element);
    void updateActivityView();

    QComboBox *const devicePopup_;
    QCheckBox *const arrayButton_;
    QPlainTextEdit *const activityView_;
    std::vector<std::weak_ptr<DeviceCoordinator>> availableCoordinators_;
    std::weak_ptr<DeviceCoordinator> currentCoordinator_;
    std::shared_ptr<HIDEventHandler> listener_;
    HIDRegistration registration_;
    QStringList newLines_; ///< not shown yet
    OnceAFrame update_{[this] { updateActivityView(); }};
    OnceAfterTurn rebuild_{[this] { rebuildDeviceMenu(); }};
    Platform::Observations observations_;
};
