#pragma once

#include "Editor/Forms/PropertiesController.h"

#include <QButtonGroup>

/// The choice among the kinds of keyboard, each with a picture that marks the keys in which it differs.
class KeyboardLayoutView : public ControlView
{
public:
    KeyboardLayoutView(PropertiesController &controller, const Forms::Control &control);
    void display(const QVariant &value) override;

private:
    QButtonGroup choices_; ///< by the keyboards' codes
};
