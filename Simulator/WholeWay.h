#pragma once

#include "Simulator/Scenario.h"

#include <functional>

/// The way of a key press through a page of 20 blocks, for those who measure it.
class WholeWay
{
public:
    /// Told when a report arrives from the device, and when the driver gets the records that it led to.
    WholeWay(Platform::SimulatedMachine &machine, std::function<void()> reportArrives,
             std::function<void()> recordsArrive);

    /// Presses the key, and lets it go again.
    void press();

private:
    Platform::SimulatedMachine &machine_;
    Scenario scenario_;
    std::function<void()> reportArrives_;
};
