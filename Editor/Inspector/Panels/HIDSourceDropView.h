#pragma once

#include "Editor/Inspector/Panels/DeviceDropView.h"

/// For blocks that follow a control. A dragged control gives its device where it is dropped on the device,
/// itself where it is dropped on the control, and both below them.
class HIDSourceDropView : public DeviceDropView
{
public:
    HIDSourceDropView(PropertiesController &controller, const Forms::Control &control,
                      int lines = IndexLine | ControlLine);

    void display(const QVariant &) override { show(commonIdentity(), hint()); }

protected:
    virtual Shown commonIdentity() const;
    virtual QString hint() const;
    Records taken(const Records &dragged, Band band) const override;
    void dropped(const Records &records) override;
};
