#pragma once

#include "Editor/Forms/Panel.h"

/// The controls that capture keys, for `Inspector::Custom`.
namespace KeyViews
{

/// The key of Single Key blocks. Another one is captured, or dropped anywhere on the form.
ControlView *singleKey(PropertiesController &controller, const Inspector::Control &control);
/// The ON and OFF keys of Keystrokes blocks.
ControlView *keystrokes(PropertiesController &controller, const Inspector::Control &control);

} // namespace KeyViews
