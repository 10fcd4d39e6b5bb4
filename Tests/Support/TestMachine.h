#pragma once

#include "Platform/Simulated/SimulatedMachine.h"

/// The machine that every test runs on. Its clock stands still until the test moves it.
Platform::SimulatedMachine &testMachine();
