#include "Platform/EndSignals.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <utility>

namespace Platform
{

namespace
{

int ends[2] = {-1, -1};

/// A signal may come at any point, where little is allowed but to write to a file.
void wakeMainLoop(int)
{
    const int savedError = errno;
    [[maybe_unused]] const auto written = ::write(ends[1], "", 1);
    errno = savedError;
}

} // namespace

EndSignals::EndSignals(std::function<void()> end)
{
    if (::pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    notifier_ = std::make_unique<QSocketNotifier>(ends[0], QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this, end = std::move(end)] {
        notifier_->setEnabled(false);
        end();
    });
    struct sigaction action {
    };
    ::sigaction(SIGHUP, nullptr, &action);
    const bool outlivesTerminal = action.sa_handler == SIG_IGN; // started by nohup
    action = {};
    action.sa_handler = wakeMainLoop;
    action.sa_flags = SA_RESTART;
    if (!outlivesTerminal)
        ::sigaction(SIGHUP, &action, nullptr);
    // Shells ignore INT for what they start with "&", which it ends all the same.
    action.sa_flags |= int(SA_RESETHAND);
    for (const int signal : {SIGINT, SIGTERM})
        ::sigaction(signal, &action, nullptr);
}

/// The handlers stay, and do nothing: at a logout one signal follows the other, while work is still being
/// saved.
EndSignals::~EndSignals()
{
    notifier_.reset();
    ::close(std::exchange(ends[1], -1));
    ::close(ends[0]);
}

} // namespace Platform
