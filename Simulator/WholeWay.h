#pragma once

#include "Simulator/Scenario.h"

#include <functional>

/// The way of a key press through a page of 20 blocks, for those who measure it.
class WholeWay
{
public:
    static constexpr char key[] = "SingleKey key=4 OneShot=true";
    static constexpr char longText[] = R"("Keyboard String" "True Text"="Good morning")";

    /// Told when a report arrives from the device, and when the driver gets the records that it led to. The
    /// last block is given by its type and settings.
    WholeWay(Platform::SimulatedMachine &machine, const QString &lastBlock,
             std::function<void()> reportArrives, std::function<void()> recordsArrive);

    /// Presses the key, and lets it go again.
    void press();

private:
    Platform::SimulatedMachine &machine_;
    Scenario scenario_;
    std::function<void()> reportArrives_;
};
