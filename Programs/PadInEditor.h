#pragma once

#include "Platform/Simulated/SimulatedMachine.h"
#include "Platform/Timer.h"
#include "Simulator/KeyNames.h"

#include <QObject>

#include <map>
#include <set>

/// Lets people use the editor on the simulated machine: the keys 1 to 8 are the buttons of the simulated pad,
/// and the Output window shows what the machine puts out, by the layout of that keyboard.
class PadInEditor : public QObject
{
public:
    PadInEditor(Platform::SimulatedMachine &machine, Platform::Machine &real);

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;
    void set(quint32 button, bool isDown);

    struct Release {
        quint64 time = 0; ///< of its event
        Platform::Timer timer;
    };

    Platform::SimulatedHID pad_;
    std::set<quint32> heldButtons_;
    std::map<quint32, Release> releases_; ///< the last of each button
    Transcript transcript_;
    Platform::Timer nextOutput_;
    std::shared_ptr<void> interestInFront_;
    Platform::Observations observations_;
};
