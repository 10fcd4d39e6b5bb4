#pragma once

#include "Basics/Localizers.h"
#include "Kit/Look.h"

#include <QPushButton>

/// Makes it the button that starts a capture, or the one that stops it.
inline void showCapturing(QPushButton &button, bool isCapturing, const char *idleIcon)
{
    button.setCheckable(true);
    button.setChecked(isCapturing);
    button.setText(isCapturing ? localized("Stop") : localized("Capture"));
    button.setIcon(Look::listIcon(isCapturing ? "LiveEvents/Stop" : idleIcon));
}
