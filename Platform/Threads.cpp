#include "Platform/Threads.h"

#include "Platform/Machine.h"
#include "Platform/ReadInTime.h"

#include <QMimeDatabase>

#include <limits>

namespace Platform
{

void Threads::read(const QString &name, std::function<Call()> read)
{
    start(name, [this, read = std::move(read)] {
        Call call;
        callOutside([&] {
            // Qt keeps the list of file types open for all threads, so it must not be opened apart.
            QMimeDatabase().mimeTypeForName({});
            call = readApart(read).get();
        });
        Machine::current().mainLoop().callLater(std::move(call));
    });
}

void Signal::raise() { Machine::current().threads().raise(*this); }

bool Signal::wait(double seconds) { return Machine::current().threads().wait(*this, seconds); }

bool Signal::wait() { return wait(std::numeric_limits<double>::infinity()); }

} // namespace Platform
