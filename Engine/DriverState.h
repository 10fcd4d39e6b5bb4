#pragma once

#include "Platform/Driver.h"

/// Whether all works that the user needs now: keys can be sent, the pads that are plugged in are open, and
/// the programming's virtual devices are made.
Platform::Driver::State driverState();

/// Calls whenever that may have changed.
void observeDriverState(Platform::Observations &observations, const std::function<void()> &call);
