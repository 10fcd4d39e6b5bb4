#include "Platform/ProcessEnd.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <cstdio>

namespace Platform
{

namespace
{

/// Closes its file when it goes.
class ProcessEnd : public QSocketNotifier
{
public:
    explicit ProcessEnd(int file) : QSocketNotifier(file, Read), file_(file) {}
    ~ProcessEnd() override
    {
        setEnabled(false);
        ::close(file_);
    }

private:
    int file_;
};

} // namespace

std::unique_ptr<QSocketNotifier> watchProcessEnd(qint64 processId, QObject *receiver,
                                                 const std::function<void()> &ended)
{
    const int file = int(::syscall(SYS_pidfd_open, processId, 0));
    if (file < 0)
        return nullptr;
    auto end = std::make_unique<ProcessEnd>(file);
    QObject::connect(end.get(), &QSocketNotifier::activated,
                     [notifier = end.get()] { notifier->setEnabled(false); });
    QObject::connect(end.get(), &QSocketNotifier::activated, receiver, ended, Qt::QueuedConnection);
    return end;
}

void endProcess(int result)
{
    std::fflush(nullptr);
    ::_exit(result);
}

} // namespace Platform
