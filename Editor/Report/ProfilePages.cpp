#include "Editor/Report/ProfilePages.h"

#include "Basics/Localizers.h"
#include "Basics/TextAdditions.h"
#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Peribus/Peribus.h"
#include "Peribus/VXHIDDevice.h"
#include "Platform/Bundle.h"
#include "Platform/Machine.h"
#include "Platform/OwnPrograms.h"
#include "Platform/SystemFacts.h"

#include <QGuiApplication>
#include <QRegularExpression>

using namespace Platform;
using enum ProfileText::Style;

namespace
{

constexpr qsizetype mostLogLines = 1000;

/// Other programs also name the account outside its home folder: "sshd: anna@pts/0", "/media/anna/stick".
QString withoutAccount(const QString &text)
{
    const QString name = SystemFacts::accountName();
    QString anonymous = vx_stringByAnonymizingPaths(text);
    return name.isEmpty() ? anonymous
                          : anonymous.replace(
                                QRegularExpression("\\b" + QRegularExpression::escape(name) + "\\b"), "USER");
}

QString modificationDate(const QFileInfo &file)
{
    return QLocale().toString(file.lastModified(), QLocale::ShortFormat);
}

// The installation

void addFile(ProfileText &text, const QString &path, const QString &version = {})
{
    if (!QFileInfo::exists(path)) {
        text.add(Body, localized("< Not Found >"));
        return;
    }
    if (!version.isEmpty())
        text.addField(localized("Version"), version);
    text.addField(localized("Last Modified"), modificationDate(QFileInfo(path)));
    text.addField(localized("Location"), vx_stringByAbbreviatingWithTildeInPath(path));
}

ProfileText installation(const QString &)
{
    ProfileText text;
    // The programs of one folder share their libraries, and with them their version.
    const QDir programs = QCoreApplication::applicationDirPath();
    addFile(text.addHeading(localized("Editor")), QCoreApplication::applicationFilePath(), Bundle::version());
    addFile(text.addHeading(localized("Helper")), programs.filePath("GantrixHelper"), Bundle::version());
    addFile(text.addHeading(localized("Autostart Entry")), SystemFacts::autostartEntry("GantrixHelper"));

    addFile(text.addHeading(localized("Driver")), programs.filePath("GantrixDriverTool"));
    for (const QString module : {"uinput", "uhid"})
        text.addField(module, SystemFacts::isModuleLoaded(module) ? localized("Loaded")
                                                                  : localized("< Not Loaded >"));

    text.addHeading(localized("Device Rules"));
    const QStringList rules = SystemFacts::ruleFiles("gantrix");
    for (const QString &path : rules)
        addFile(text, path);
    if (rules.isEmpty())
        text.add(Body, localized("< No Rules >"));

    text.addHeading(localized("Device Nodes"));
    const auto nodes = SystemFacts::deviceNodes();
    for (const auto &[path, rights, mayRead, mayWrite] : nodes)
        text.addField(path, rights + ", " +
                                (!mayRead   ? localized("closed to this user")
                                 : mayWrite ? localized("this user may read and write")
                                            : localized("this user may only read")));
    if (nodes.empty())
        text.add(Body, localized("< Not Found >"));

    text.addHeading(localized("System Tools"));
    for (const QString tool : {"coredumpctl", "gzip", "pkexec", "ps", "tar", "udevadm", "xdg-open"}) {
        const QString path = Machine::current().launcher().pathOfProgram(tool);
        text.addField(tool, path.isEmpty() ? localized("< Not Found >") : path);
    }
    return text;
}

ProfileText openFiles(const QString &)
{
    QStringList blocks{SystemFacts::openFiles(QCoreApplication::applicationPid()).join('\n')};
    for (const auto &program : OwnPrograms::others())
        blocks << SystemFacts::openFiles(program.first).join('\n');
    blocks.removeAll(QString());
    return ProfileText()
        .addHeading(localized("Open Files"))
        .add(Body, blocks.isEmpty() ? localized("Unable to retrieve the open file list")
                                    : withoutAccount(blocks.join("\n\n")));
}

// The system

ProfileText systemProfile(const QString &)
{
    const QStringList devices = SystemFacts::attachedDevices();
    return ProfileText()
        .addHeading(localized("System Profile"))
        .addField(localized("Release"), QSysInfo::prettyProductName())
        .addField(localized("Kernel"), QSysInfo::kernelType() + ' ' + QSysInfo::kernelVersion())
        .addField(localized("Processor"), SystemFacts::processor())
        .addField(localized("Desktop"),
                  qEnvironmentVariable("XDG_CURRENT_DESKTOP", localized("< Not Found >")))
        .addField(localized("Session"), qEnvironmentVariable("XDG_SESSION_TYPE", localized("< Not Found >")))
        .addField("Qt", formatted("%s (%@)", qVersion(), QGuiApplication::platformName()))
        .addHeading(localized("Devices"))
        .add(Body, devices.isEmpty() ? localized("< Not Found >") : devices.join('\n'));
}

ProfileText registry(const QString &output)
{
    static const QRegularExpression ofInput("^E: (SUBSYSTEM=(hid|hidraw|input)|DEVNAME=/dev/(uinput|uhid))$",
                                            QRegularExpression::MultilineOption);
    const QStringList records = output.split("\n\n").filter(ofInput);
    return ProfileText().add(Fixed, records.isEmpty() ? localized("< Not Found >") : records.join("\n\n"));
}

ProfileText usedDevices(const QString &)
{
    constexpr qsizetype bytesInALine = 16;
    ProfileText text;
    for (const auto &device : Peribus::sharedManager().devices()) {
        text.addHeading(device->manufacturer() + ' ' + device->product())
            .addField(localized("Identifier"),
                      formatted("%04X:%04X", device->vendorID(), device->productID()))
            .addField(localized("Version"), formatted("%04X", device->version()))
            .addField(localized("Usage"), formatted("%04X:%04X", device->usagePage(), device->usage()))
            .addField(localized("Location"), formatted("%@ %08X", device->transport(), device->locationID()));
        if (!device->problem().isEmpty())
            text.add(Body, device->problem());
        const QByteArray descriptor = device->hidDevice()->property("ReportDescriptor").toByteArray();
        text.add(Body, localized("Report Descriptor") + ':');
        for (qsizetype start = 0; start < descriptor.size(); start += bytesInALine)
            text.add(Fixed, "    " + QString(descriptor.mid(start, bytesInALine).toHex(' ')));
    }
    return text.string().isEmpty() ? text.add(Body, localized("No device that Gantrix uses is attached."))
                                   : text;
}

ProfileText processes(const QString &output)
{
    static const QRegularExpression numbers("^ *(\\S+) +(\\S+) +", QRegularExpression::MultilineOption);
    return ProfileText().add(Columns, withoutAccount(output).replace(numbers, "\t\\1\t\\2\t"));
}

ProfileText keyboardLayout(const QString &)
{
    return ProfileText().add(Fixed, KeyboardLayoutController::layoutDescription());
}

// The logs

ProfileText crashes(const QString &output)
{
    static const QRegularExpression personal("^ *(UID|GID|Owner UID|Hostname|Machine ID):.*\n",
                                             QRegularExpression::MultilineOption);
    return ProfileText().add(Fixed, withoutAccount(output).remove(personal));
}

ProfileText logText(const QString &path, const QString &contents)
{
    const QFileInfo file(path);
    if (!file.exists())
        return {};
    QStringList lines = contents.split('\n');
    if (lines.size() > mostLogLines)
        lines = QStringList("...") + lines.last(mostLogLines);
    ProfileText text;
    text.addField(localized("Location"), vx_stringByAbbreviatingWithTildeInPath(path))
        .addField(localized("File Size"), QLocale().toString(file.size()) + ' ' + localized("Bytes"))
        .addField(localized("Last Modified"), modificationDate(file))
        .addField(localized("Recent Contents"), lines.takeFirst());
    return lines.isEmpty() ? text : text.add(Fields, '\t' + lines.join("\n\t"));
}

std::vector<ProfilePage> applicationLogs()
{
    std::vector<ProfilePage> pages;
    for (const QFileInfo &file : QDir(Folders::logs()).entryInfoList(QDir::Files, QDir::Name))
        pages.push_back(ProfilePages::logPage(file.absoluteFilePath()));
    return pages;
}

// The tables

std::vector<ProfilePage> productPages()
{
    return {{localized("Installation"), installation}, {localized("Open Files"), openFiles}};
}

std::vector<ProfilePage> systemPages()
{
    return {
        {localized("System Profile"), systemProfile},
        {localized("Device Registry"),
         registry,
         {"udevadm", "info", "--export-db"},
         15,
         localized("Unable to retrieve Device Registry information")},
        {localized("USB Prober"), usedDevices},
        {localized("Processes"),
         processes,
         {"ps", "xww", "-o", "pid,ppid,comm"}, // some have passwords in their arguments
         5,
         localized("Unable to retrieve the process list")},
        {localized("Keyboard Layout"), keyboardLayout},
    };
}

ProfileText productOverview(const QString &) { return installation({}).add(Body, {}).add(openFiles({})); }

struct Paragraph {
    KnownText heading, description;
    QString folder = {}; ///< that the description names
};

ProfilePage describing(KnownText title, std::initializer_list<Paragraph> paragraphs)
{
    ProfileText text;
    for (const auto &[heading, description, folder] : paragraphs)
        text.addHeading(localized(heading)).add(Body, localized(description, folder));
    return {localized(title), [text](const QString &) { return text; }};
}

} // namespace

std::vector<ProfilePages::Section> ProfilePages::sections()
{
    return {
        {{localized("Gantrix"), productOverview}, productPages()},
        {describing(
             "System",
             {{"System Profile", "The System Profile page contains general information about the system and "
                                 "the USB and Bluetooth devices that are currently attached."},
              {"Device Registry",
               "The Device Registry page contains information about drivers that are currently active in the "
               "system.  This identifies which driver is controlling a particular device."},
              {"USB Prober", "The USB Prober page contains details about each USB device that is currently "
                             "attached.  This identifies features of each device and their controls."},
              {"Processes", "The Processes page contains a list of the applications that are currently "
                            "running on the system."},
              {"Keyboard Layout", "The Keyboard Layout page contains the structure of the keyboard layout "
                                  "that is currently selected in the desktop's settings."}}),
         systemPages()},
        {describing("Application Logs",
                    {{"Application Logs",
                      "Gantrix and its helper application write diagnostic information into log files "
                      "located in %@.  Every 24 hours, a new log file is created and the old file is "
                      "compressed and archived.  The three most recently archived log files are retained, "
                      "older logs are automatically deleted.",
                      vx_stringByAbbreviatingWithTildeInPath(Folders::logs())}}),
         applicationLogs()},
        {describing("System Logs",
                    {{"System Logs", "When the system encounters a problem with an application it writes log "
                                     "information that may be helpful when making improvements.  This "
                                     "section contains files that are (or may be) related to Gantrix."}}),
         {crashReports()}},
    };
}

std::vector<ProfilePage> ProfilePages::pagesToWrite()
{
    std::vector<ProfilePage> pages = productPages();
    std::ranges::move(systemPages(), std::back_inserter(pages));
    return pages;
}

ProfilePage ProfilePages::crashReports()
{
    return {.title = localized("Crash Reports"),
            .compose = crashes,
            .command = {"coredumpctl", "--no-pager", "info", "Gantrix", "GantrixHelper"},
            .timeLimit = 15,
            .failure = localized("It can't be told whether Gantrix or its helper has crashed."),
            .nothing = localized("The system tells of no crashes of Gantrix or its helper.")};
}

ProfilePage ProfilePages::logPage(const QString &path)
{
    const bool isCompressed = path.endsWith("gz");
    const auto compose = [=](const QString &decompressed) {
        QFile file(path);
        return logText(path, !isCompressed && file.open(QIODevice::ReadOnly)
                                 ? QString::fromUtf8(file.readAll())
                                 : decompressed);
    };
    return {.title = QFileInfo(path).fileName(),
            .compose = compose,
            .command = isCompressed ? QStringList{"gzip", "--decompress", "--stdout", path} : QStringList(),
            .isReadOnce = !path.endsWith("log")};
}
