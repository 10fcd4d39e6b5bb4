#include "Platform/EndSignals.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

namespace Platform
{

namespace
{

constexpr int signals[] = {SIGHUP, SIGINT, SIGTERM};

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
    action.sa_handler = wakeMainLoop;
    action.sa_flags = SA_RESTART | int(SA_RESETHAND);
    for (const int signal : signals)
        ::sigaction(signal, &action, nullptr);
}

EndSignals::~EndSignals()
{
    for (const int signal : signals)
        ::signal(signal, SIG_DFL);
    notifier_.reset();
    ::close(ends[0]);
    ::close(ends[1]);
}

} // namespace Platform
