#pragma once

#include "Editor/Forms/Controls.h"

/// The rows of a mouse's configuration that say how its axes move the pointer and scroll.
Forms::Controls mouseAxesControls();
