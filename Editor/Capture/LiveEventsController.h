#pragma once

#include "Peribus/VXHIDDevice.h"
#include "Platform/Notifications.h"

#include <QPointer>

class ActivitySource;
class QDialog;
class QWidget;

/// Which activity of the devices the editor shows or records, and the sheet in which the user chooses that.
/// The choices hold for all windows.
class LiveEventsController : public Platform::Object
{
public:
    ~LiveEventsController() override;

    /// Those of ignored devices, of hidden and spurious controls and, unless it is wanted, of ordinary mouse
    /// use.
    static bool ignoreEvent(const HIDValueEvent &event, const HIDElement &element);
    static bool ignoreSource(const ActivitySource *source);
    static bool ignoreCommonMouseActivity();
    static bool isCommonMouseElement(const HIDElement &element);

    /// Which rows of this window's sheet can be changed: all, or those of devices with keys.
    bool allowsHID = true;
    bool allowsKeyboard = true;
    bool allowActivitySource(const ActivitySource &source) const;

    void displaySettingsSheetOnWindow(QWidget *window);
    void doCloseActivityOptions();

private:
    class OptionsSheet;
    QPointer<QDialog> optionsSheet_;
};

/// From the controller whose sheet has changed a choice, and from one whose sheet has closed.
extern const Platform::NotificationName LiveEventsController_PreferencesDidChangeNotification;
extern const Platform::NotificationName LiveEventsController_SettingsSheetDidCloseNotification;
