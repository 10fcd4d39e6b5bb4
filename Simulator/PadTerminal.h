#pragma once

#include "Platform/Simulated/SimulatedMachine.h"
#include "Platform/Timer.h"

#include <QSocketNotifier>

#include <termios.h>

#include <deque>

/// A pad of eight buttons on the simulated machine, for as long as this lives. The keys 1 to 8 of the
/// terminal press them, and the terminal shows what the programming types.
class PadTerminal
{
public:
    explicit PadTerminal(Platform::SimulatedMachine &machine);
    ~PadTerminal();

    static Platform::HIDModel model();
    /// Prints the events of the simulated desktop: keys as the text that they type.
    static void show(const QStringList &events);

private:
    void readKeys();
    void pressOrRelease();
    void showOutput() { show(machine_.desktop().takeEvents()); }

    Platform::SimulatedMachine &machine_;
    Platform::SimulatedHID pad_;
    std::optional<termios> modeBefore_;
    QSocketNotifier input_;
    std::deque<quint32> buttons_; ///< the first is being pressed
    bool isDown_ = false;
    Platform::Timer nextMove_, nextOutput_;
};
