#pragma once

#include "Platform/Simulated/SimulatedMachine.h"
#include "Platform/Timer.h"
#include "Simulator/KeyNames.h"

#include <QObject>

#include <set>

/// Lets people use the editor on the simulated machine: the keys 1 to 8 are the buttons of the simulated pad,
/// and the Output window shows what the machine puts out.
class PadInEditor : public QObject
{
public:
    explicit PadInEditor(Platform::SimulatedMachine &machine);

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;

    Platform::SimulatedHID pad_;
    std::set<quint32> heldButtons_;
    Transcript transcript_;
    Platform::Timer nextOutput_;
};
