#include "Platform/ReadInTime.h"

#include <unistd.h>

#include <csignal>

namespace Platform
{

void leaveOurFiles()
{
    // Handlers of signals write to our pipes, so another thread must run them.
    sigset_t all;
    ::sigfillset(&all);
    ::pthread_sigmask(SIG_BLOCK, &all, nullptr);
    ::close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_UNSHARE);
}

} // namespace Platform
