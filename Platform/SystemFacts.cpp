#include "Platform/SystemFacts.h"

#include <QDir>
#include <QStandardPaths>
#include <QThread>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

namespace Platform::SystemFacts
{

namespace
{

QStringList linesOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()).split('\n') : QStringList();
}

/// Of the first line that begins with the key.
QString valueIn(const QStringList &lines, const QString &key, QChar separator)
{
    const auto line = std::ranges::find_if(lines, [&](const QString &each) { return each.startsWith(key); });
    return line == lines.end() ? QString() : line->section(separator, 1).trimmed();
}

/// "event2" before "event10".
QStringList pathsIn(const QString &folder, const QStringList &patterns = {"*"})
{
    QStringList paths =
        QDir(folder).entryList(patterns, QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
    std::ranges::stable_sort(paths, {}, [](const QString &name) { return name.size(); });
    for (QString &path : paths)
        path.prepend(folder + '/');
    return paths;
}

/// As it is written: those of sockets and pipes are no paths.
QString targetOf(const QString &link)
{
    std::error_code error;
    return QString::fromStdString(std::filesystem::read_symlink(link.toStdString(), error));
}

} // namespace

QString processor()
{
    const QString model = valueIn(linesOf("/proc/cpuinfo"), "model name", ':');
    return QString("%1 (%2 × %3)")
        .arg(model)
        .arg(QThread::idealThreadCount())
        .arg(QSysInfo::currentCpuArchitecture())
        .trimmed();
}

QStringList attachedDevices()
{
    QStringList devices;
    for (const QString &device : pathsIn("/sys/bus/hid/devices"))
        devices << device.section('/', -1) + ' ' + valueIn(linesOf(device + "/uevent"), "HID_NAME", '=');
    return devices;
}

QString accountName()
{
    const passwd *account = ::getpwuid(::getuid());
    return account ? QString::fromLocal8Bit(account->pw_name) : QString();
}

QString autostartEntry(const QString &name)
{
    return QStandardPaths::locate(QStandardPaths::GenericConfigLocation, "autostart/" + name + ".desktop");
}

QStringList ruleFiles(const QString &word)
{
    QStringList paths;
    for (const QString place : {"/etc", "/run", "/usr/local/lib", "/usr/lib"})
        paths += pathsIn(place + "/udev/rules.d", {'*' + word + "*.rules"});
    return paths;
}

bool isModuleLoaded(const QString &module) { return QFile::exists("/sys/class/misc/" + module); }

std::vector<Node> deviceNodes()
{
    std::vector<Node> nodes;
    for (const QString &path :
         pathsIn("/dev", {"uinput", "uhid", "hidraw*"}) + pathsIn("/dev/input", {"event*"})) {
        const QByteArray name = QFile::encodeName(path);
        struct stat status {
        };
        if (::stat(name, &status) != 0)
            continue;
        QString rights = "rwxrwxrwx";
        for (int place = 0; place < rights.size(); ++place)
            if (!(status.st_mode & S_IRUSR >> place))
                rights[place] = '-';
        nodes.push_back({path, rights, ::access(name, R_OK) == 0, ::access(name, W_OK) == 0});
    }
    return nodes;
}

QStringList openFiles(qint64 processId)
{
    const QString process = "/proc/" + QString::number(processId);
    QStringList files{targetOf(process + "/exe")};
    for (const QString &descriptor : pathsIn(process + "/fd"))
        files << targetOf(descriptor);
    for (const QString &mapping : linesOf(process + "/maps"))
        if (const qsizetype start = mapping.indexOf('/'); start >= 0)
            files << mapping.sliced(start);
    files.removeAll(QString());
    files.removeDuplicates();
    return files;
}

} // namespace Platform::SystemFacts
