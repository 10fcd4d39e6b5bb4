#pragma once

#include "Devices/Controls/HIDElementValue.h"

/// Follows all controls of a device that the user sees. It has no number of its own: each change says that
/// something on the device was pressed or moved. A delegate that filters changes is asked with the value of
/// the control.
class HIDDeviceValue : public ActivitySourceValue, public HIDEventHandler, private ActivitySourceValueDelegate
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    explicit HIDDeviceValue(const std::shared_ptr<HIDActivitySource> &source);
    ~HIDDeviceValue() override;

    bool startEvents() override;
    void stopEvents() override;

    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override;

private:
    std::optional<bool> activitySourceValueShouldChange(ActivitySourceValue &value, qint64 from,
                                                        qint64 to) override;
    void activitySourceValueDidChange(ActivitySourceValue &, qint64, qint64) override
    {
        elementAcceptedChange_ = true;
    }

    /// Of the controls that are not merely ON or OFF.
    std::vector<std::shared_ptr<HIDElementValue>> elementValues_;
    bool elementAcceptedChange_ = false;
    HIDRegistration registration_;
};
