#include "Basics/LogManager.h"

#include "Platform/Bundle.h"
#include "Platform/ChildProcess.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/Preferences.h"

#include <QFile>

#include <filesystem>

using namespace Platform;

namespace
{

constexpr double day = 86400;
constexpr int archivesKept = 3;
constexpr int highestArchiveNumber = 10; ///< of those that older programs may have left

/// Files don't tell when they were made in a way that a copy or a restored backup keeps, so the time in the
/// first line counts. What begins with something else is of unknown age, and makes room for a log that has
/// one.
bool isOld(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.size() == 0)
        return false;
    const std::optional<Moment> start = momentOfLogLine(file.readLine(100));
    return !start || now() - *start >= day;
}

/// Makes the log the first archive, and each archive the next. Answers whether the log has moved.
bool moveLogs(const QString &path)
{
    namespace fs = std::filesystem;
    std::error_code error; // What can't be removed or moved stays.
    const auto archive = [&](int number, const char *ending) {
        return fs::path(formatted("%@.%d%s", path, number, ending).toStdString());
    };
    for (const char *ending : {"", ".gz"}) {
        for (int number = highestArchiveNumber; number >= archivesKept; --number)
            fs::remove(archive(number, ending), error);
        for (int number = archivesKept - 1; number > 0; --number)
            fs::rename(archive(number, ending), archive(number + 1, ending), error);
    }
    fs::rename(path.toStdString(), archive(1, ""), error);
    return !error;
}

void compress(const QString &path)
{
    const QString gzip = "/usr/bin/gzip";
    if (isExecutableFile(gzip))
        startDetached(gzip, {"-q", path});
}

} // namespace

LogManager &LogManager::sharedManager()
{
    static LogManager manager;
    return manager;
}

LogManager::LogManager()
{
    // A little more than a day, so that the log is old enough each time.
    constexpr double interval = day + 5;
    resetTimer_.start(now() + interval, interval, [this] { openLogFile(); });
}

QString LogManager::logFolder() { return Folders::logs(); }

bool LogManager::setLogFile(const QString &name)
{
    if (name.isEmpty() || UserDefaults::isOn("UseStderr"))
        return false;
    if (!Folders::makePrivateFolders(logFolder()).isEmpty())
        return false;
    logPath_ = formatted("%@/%@.log", logFolder(), name);
    return openLogFile();
}

bool LogManager::openLogFile()
{
    if (logPath_.isEmpty())
        return false;
    const bool hasMoved = isOld(logPath_) && moveLogs(logPath_);
    const bool isOpen = sendLogTo(logPath_, formatted("Log file opened (%@)", Bundle::version()));
    // Until the new one is open, lines still go to the old one.
    if (hasMoved && isOpen)
        compress(logPath_ + ".1");
    return isOpen;
}
