#include "Simulator/PadTerminal.h"

#include "Simulator/KeyNames.h"

#include <unistd.h>

#include <cstdio>

using namespace Platform;

namespace
{

constexpr double secondsPerPress = 0.1; ///< a terminal doesn't tell when a key is let go
constexpr double secondsBetweenPresses = 0.02;
constexpr double secondsBetweenOutputs = 0.05;
constexpr size_t waitingPressesAtMost = 8; ///< a held key repeats faster than the pad is pressed
constexpr quint32 buttonPage = 9;

} // namespace

HIDModel PadTerminal::model()
{
    return {0x05F3, 0x0001, "Gantrix", "Simulated Pad",
            QByteArray::fromHex("05010907A101 0509190129081500250175019508 8102 C0")};
}

PadTerminal::PadTerminal(SimulatedMachine &machine)
    : machine_(machine), pad_(machine, model()), input_(STDIN_FILENO, QSocketNotifier::Read)
{
    if (termios mode{}; ::tcgetattr(STDIN_FILENO, &mode) == 0) {
        modeBefore_ = mode;
        mode.c_lflag &= ~tcflag_t(ICANON | ECHO); // keys come at once and are not shown
        ::tcsetattr(STDIN_FILENO, TCSANOW, &mode);
    }
    pad_.attach();
    QObject::connect(&input_, &QSocketNotifier::activated, [this] { readKeys(); });
    nextOutput_.start(
        now(), secondsBetweenOutputs, [this] { showOutput(); }, WhileModal::Fire);
}

PadTerminal::~PadTerminal()
{
    showOutput();
    std::printf("\n");
    if (modeBefore_)
        ::tcsetattr(STDIN_FILENO, TCSANOW, &*modeBefore_);
}

void PadTerminal::readKeys()
{
    char keys[64];
    const ssize_t count = ::read(STDIN_FILENO, keys, sizeof(keys));
    if (count <= 0)
        return input_.setEnabled(false);
    // Function keys come as an escape with digits behind it.
    for (const char key : std::span(keys, std::find(keys, keys + count, '\x1B'))) {
        if (key >= '1' && key <= '8' && buttons_.size() < waitingPressesAtMost)
            buttons_.push_back(quint32(key - '0'));
    }
    if (!nextMove_.isValid())
        pressOrRelease();
}

void PadTerminal::pressOrRelease()
{
    if (buttons_.empty())
        return nextMove_.invalidate();
    isDown_ = !isDown_;
    pad_.set(buttonPage, buttons_.front(), isDown_);
    if (isDown_) {
        showOutput();
        std::printf("\n[%u] ", buttons_.front());
    } else {
        buttons_.pop_front();
    }
    nextMove_.startOnce(
        now() + (isDown_ ? secondsPerPress : secondsBetweenPresses), [this] { pressOrRelease(); },
        WhileModal::Fire);
}

void PadTerminal::show(const QStringList &events)
{
    for (const QString &event : events) {
        const QString text = textTypedBy(event);
        const QString action = event.section(' ', 1);
        if (!text.isEmpty())
            std::printf("%s", qPrintable(text));
        else if (!action.startsWith("key "))
            std::printf(" (%s) ", qPrintable(action));
    }
    std::fflush(stdout);
}
