#include "Platform/Log.h"

#include "Platform/Folders.h"
#include "Platform/Machine.h"

#include <QFileInfo>

#include <cerrno>
#include <ctime>
#include <mutex>

#include <unistd.h>

namespace Platform
{

namespace
{

std::mutex mutex;
LogCapture *capture = nullptr;

QString localTimeText()
{
    const Machine *machine = Machine::existing();
    const time_t seconds = machine ? time_t(std::floor(now() + secondsFrom1970To2001)) : std::time(nullptr);
    std::tm parts{};
    localtime_r(&seconds, &parts);
    char text[256];
    return QString::fromLatin1(text, qsizetype(std::strftime(text, sizeof text, "%F %T %z", &parts)));
}

/// A line goes out with one write. Only when the system takes a part of it is there a second one.
void writeToStandardError(QByteArrayView line)
{
    while (!line.isEmpty()) {
        const ssize_t written = ::write(STDERR_FILENO, line.data(), size_t(line.size()));
        if (written < 0 && errno != EINTR)
            return;
        line = line.sliced(std::max<ssize_t>(written, 0));
    }
}

bool report(const QString &message, const Place &place)
{
    logLine(message, place);
    return false;
}

QString with(const QString &message, const QString &detail)
{
    return formatted("%@ with %@", message, detail);
}

} // namespace

void logLine(const QString &message, const Place &place)
{
    const QString safeMessage = Folders::anonymized(message);
    const QString line = formatted("%@ [%@:%d] %@\n", localTimeText(),
                                   QFileInfo(place.file_name()).fileName(), place.line(), safeMessage);
    const std::lock_guard lock(mutex);
    if (capture)
        capture->messages_.append(safeMessage);
    else
        writeToStandardError(line.toUtf8());
}

bool logFailed(const char *expression, const Place &place)
{
    return report(formatted("%s failed", expression), place);
}

bool logFailed(const char *expression, const QString &detail, const Place &place)
{
    return report(with(formatted("%s failed", expression), detail), place);
}

bool logTrue(const char *expression, const Place &place)
{
    return report(formatted("%s true", expression), place);
}

bool logTrue(const char *expression, const QString &detail, const Place &place)
{
    return report(with(formatted("%s true", expression), detail), place);
}

bool logNil(const char *name, const Place &place) { return report(formatted("%s is nil", name), place); }

bool logNil(const char *name, const QString &detail, const Place &place)
{
    return report(with(formatted("%s is nil", name), detail), place);
}

bool logNotA(const char *name, const char *kind, const Place &place)
{
    return report(formatted("%s is not a %s", name, kind), place);
}

bool logNotA(const char *name, const char *kind, const QString &detail, const Place &place)
{
    return report(with(formatted("%s is not a %s", name, kind), detail), place);
}

bool logNoResponse(const char *name, const char *operation, const Place &place)
{
    return report(formatted("%s does not respond to %s", name, operation), place);
}

bool logNoResponse(const char *name, const char *operation, const QString &detail, const Place &place)
{
    return report(with(formatted("%s does not respond to %s", name, operation), detail), place);
}

bool logNotConforming(const char *name, const char *protocol, const Place &place)
{
    return report(formatted("%s does not conform to %s", name, protocol), place);
}

LogCapture::LogCapture()
{
    const std::lock_guard lock(mutex);
    outer_ = std::exchange(capture, this);
}

LogCapture::~LogCapture()
{
    const std::lock_guard lock(mutex);
    capture = outer_;
}

QStringList LogCapture::messages() const
{
    const std::lock_guard lock(mutex);
    return messages_;
}

} // namespace Platform
