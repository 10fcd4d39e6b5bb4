#pragma once

#include "Editor/Forms/Panel.h"

/// The controls that a row of the table can't describe, for `Inspector::Custom`.
namespace CustomViews
{

/// The pairs of a Number Exchange block.
ControlView *exchangeTable(PropertiesController &controller, const Inspector::Control &control);
/// The item that a Properties block switches. Another one is dropped from the outline, anywhere on the form.
ControlView *target(PropertiesController &controller, const Inspector::Control &control);

} // namespace CustomViews
