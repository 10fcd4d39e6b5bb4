#include "Platform/Log.h"

#include "Platform/Files.h"
#include "Platform/Folders.h"
#include "Platform/Machine.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <ctime>
#include <mutex>

#include <fcntl.h>
#include <unistd.h>

namespace Platform
{

namespace
{

/// Held while a line is written.
std::mutex mutex;
LogCapture *capture = nullptr;

constexpr auto timeFormat = "%F %T %z";

QString localTimeText()
{
    const bool hasMachine = Machine::existing();
    const time_t seconds =
        hasMachine ? time_t(std::floor(now() + secondsFrom1970To2001)) : std::time(nullptr);
    std::tm parts{};
    localtime_r(&seconds, &parts);
    char text[256];
    return QString::fromLatin1(text, qsizetype(std::strftime(text, sizeof text, timeFormat, &parts)));
}

QByteArray lineOf(const QString &message, const Place &place)
{
    const QString file = QFileInfo(place.file_name()).fileName();
    return formatted("%@ [%@:%d] %@\n", localTimeText(), file, place.line(), message).toUtf8();
}

bool report(const QString &problem, const QString &detail, const Place &place)
{
    logLine(detail.isEmpty() ? problem : formatted("%@ with %@", problem, detail), place);
    return false;
}

} // namespace

/// A line goes out with one write. Only when the system takes a part of it is there a second one.
void writeLine(const QString &message, const QByteArray &line)
{
    if (capture)
        return capture->messages_.append(message);
    for (QByteArrayView rest = line; !rest.isEmpty();) {
        const ssize_t written = ::write(STDERR_FILENO, rest.data(), size_t(rest.size()));
        if (written < 0 && errno != EINTR)
            return;
        rest = rest.sliced(std::max<ssize_t>(written, 0));
    }
}

void logLine(const QString &message, const Place &place)
{
    const QString anonymous = Folders::anonymized(message);
    const QByteArray line = lineOf(anonymous, place);
    const std::lock_guard lock(mutex);
    writeLine(anonymous, line);
}

bool sendLogTo(const QString &path, const QString &message, const Place &place)
{
    const int file = openOrMakeFile(path, O_WRONLY | O_APPEND, 0666);
    if (file < 0)
        return false;
    const QByteArray line = lineOf(message, place);
    // No line is under way while the lock is held, so the old file is complete when this returns.
    const std::lock_guard lock(mutex);
    const bool isSent = ::dup2(file, STDERR_FILENO) >= 0;
    if (file != STDERR_FILENO)
        ::close(file);
    if (isSent)
        writeLine(message, line);
    return isSent;
}

std::optional<Moment> momentOfLogLine(const QByteArray &line)
{
    std::tm parts{};
    if (!::strptime(line.constData(), timeFormat, &parts))
        return {};
    const long secondsEastOfGreenwich = parts.tm_gmtoff;
    return Moment(::timegm(&parts) - secondsEastOfGreenwich) - secondsFrom1970To2001;
}

bool logFailed(const char *expression, const QString &detail, const Place &place)
{
    return report(formatted("%s failed", expression), detail, place);
}

bool logTrue(const char *expression, const QString &detail, const Place &place)
{
    return report(formatted("%s true", expression), detail, place);
}

bool logNil(const char *name, const QString &detail, const Place &place)
{
    return report(formatted("%s is nil", name), detail, place);
}

bool logNotA(const char *name, const char *kind, const QString &detail, const Place &place)
{
    return report(formatted("%s is not a %s", name, kind), detail, place);
}

bool logNoResponse(const char *name, const char *operation, const QString &detail, const Place &place)
{
    return report(formatted("%s does not respond to %s", name, operation), detail, place);
}

bool logNotConforming(const char *name, const char *protocol, const Place &place)
{
    return report(formatted("%s does not conform to %s", name, protocol), {}, place);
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
