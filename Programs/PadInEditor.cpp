#include "PadInEditor.h"

#include "Basics/Localizers.h"
#include "Editor/Output/OutputController.h"
#include "Platform/Linux/LinuxKeyCodes.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Simulator/SimulatedPad.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

using namespace Platform;

namespace
{

constexpr double secondsBetweenOutputs = 0.03;
constexpr double secondsForRepeat = 0.025;
constexpr quint32 scanCodeOfOne = 2 + scanCodeOffset; ///< by its place, whatever the layout writes on it

/// In a menu, a digit leads to its item.
bool isUserTyping()
{
    const OutputController *output = OutputController::sharedController();
    return (output && output->isUserTyping()) || QApplication::activePopupWidget();
}

} // namespace

PadInEditor::PadInEditor(SimulatedMachine &machine, Machine &real)
    : pad_(machine, SimulatedPad::model()),
      interestInFront_(real.applications().follow(RunningApplications::Programs::WithWindows))
{
    QApplication::setApplicationDisplayName(localized("Simulated")); // which ends the title of every window
    pad_.attach();
    qApp->installEventFilter(this); // a capture of keys comes later, and so gets them first
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state != Qt::ApplicationActive)
            for (const quint32 button : std::set(heldButtons_))
                set(button, false);
    });
    machine.otherPrograms().outcome.result = "0"; // scripts only seem to run, and none is at fault
    // The only program on the simulated machine has its windows on a real desktop.
    const qint64 processId = QCoreApplication::applicationPid();
    const Application editor =
        machine.applications().launch(QCoreApplication::applicationFilePath(), {.processId = processId});
    const auto followFront = [=, &machine, &real](const Notification &) {
        const Application &front = real.applications().front();
        machine.applications().bringToFront(front && front->processId == processId ? editor : nullptr);
    };
    observations_.observe(RunningApplications::frontChanged, &real.applications(), followFront);
    const auto followLayout = [&machine, &layouts = real.keyboardLayouts()] {
        machine.keyboardLayouts().choose(layouts.current());
    };
    real.keyboardLayouts().setChangeHandler(followLayout);
    followLayout();
    const auto showOutput = [this, &machine] {
        const QString text = transcript_.of(machine.desktop().takeEvents());
        if (OutputController *output = OutputController::sharedController(); output && !text.isEmpty())
            output->append(text);
    };
    nextOutput_.start(now(), secondsBetweenOutputs, showOutput, WhileModal::Fire);
}

bool PadInEditor::eventFilter(QObject *, QEvent *event)
{
    const bool isDown = event->type() == QEvent::KeyPress;
    if (!isDown && event->type() != QEvent::KeyRelease)
        return false;
    const auto &key = *static_cast<QKeyEvent *>(event);
    const quint32 button = key.nativeScanCode() - scanCodeOfOne + 1;
    if (button < 1 || button > SimulatedPad::buttonCount)
        return false;
    const bool isShortcut = key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    if (!heldButtons_.contains(button) && (!isDown || isShortcut || isUserTyping()))
        return false;
    if (key.isAutoRepeat())
        return true;
    // An X server repeats a key with a release and a press of the same moment. A busy Qt takes them for real.
    if (!isDown) {
        releases_[button].time = key.timestamp();
        releases_[button].timer.startOnce(
            now() + secondsForRepeat, [this, button] { set(button, false); }, WhileModal::Fire);
        return true;
    }
    for (const auto &[released, release] : std::exchange(releases_, {})) // they came before this press
        if (released != button || release.time != key.timestamp())
            set(released, false);
    set(button, true);
    return true;
}

void PadInEditor::set(quint32 button, bool isDown)
{
    if (isDown ? heldButtons_.insert(button).second : heldButtons_.erase(button))
        pad_.set(SimulatedPad::buttonPage, button, isDown);
}
