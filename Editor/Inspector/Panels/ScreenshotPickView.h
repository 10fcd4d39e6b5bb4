#pragma once

#include "Editor/Forms/PropertiesController.h"

/// Opens the screenshot viewer, gives the Cursor blocks what is picked there, and tells it what they hold.
class ScreenshotPickView : public ControlView
{
public:
    ScreenshotPickView(PropertiesController &controller, const Forms::Control &control);
    void display(const QVariant &) override;

private:
    /// The kind of move that the form shows.
    int action() const;
    void absolutePointSelected(const QVariantMap &point);
    void take(const Forms::Values &values);

    QVariantMap told_;
    bool isTaking_ = false;
    Platform::Observations observations_;
};
