#include "Applications/ProcessInfo.h"

#include "Applications/ProcessMonitor.h"
#include "Basics/Localizers.h"
#include "Platform/Machine.h"
#include "Platform/ReadInTime.h"
#include "Platform/TextFormat.h"

#include <QFileInfo>
#include <QSet>

#include <algorithm>

using namespace Platform;

const NotificationName ProcessInfoTargetLayerSatisfiedChanged{"ProcessInfoTargetLayerSatisfiedChanged"};

namespace
{

const QString placeholderPath = "gantx://com.halvex.Gantrix.ProcessInfoPlaceholder/";
const QString javaBundleName = "JavaBundleName";
const QString javaParentPath = "JavaParentPath";

struct Layer {
    const char *name;
    KnownText text;
    bool isSatisfied[3]; ///< in the foreground, in the background, not running
};
constexpr Layer layers[] = {
    {"Running", "Running", {true, true, false}},
    {"Foreground", "Running in Foreground", {true, false, false}},
    {"Background", "Running in Background", {false, true, false}},
    {"Not Running", "Not Running", {false, false, true}},
    {"Not Foreground", "Not Running in Foreground", {false, true, true}},
    {"Not Background", "Not Running in Background", {true, false, true}},
};

const Layer *layerWithNumber(qint64 number)
{
    return number >= 0 && number < qint64(std::size(layers)) ? &layers[number] : nullptr;
}

/// Posted with the path and the file of an application that was not waited for.
const NotificationName applicationFileAnswered{"ApplicationFileAnswered"};

/// Many blocks may name applications on a network share that hangs. Only the first is waited for; of the
/// others no more than the path is known until they answer.
ApplicationFile applicationFileInTime(const QString &path)
{
    static QSet<QString> late;
    const std::chrono::milliseconds longest(late.isEmpty() ? 1000 : 50);
    if (late.contains(path))
        return {path};
    if (const auto file = readInTime([path] { return std::optional(applicationFile(path)); }, {}, longest))
        return *file;
    late << path;
    Machine::current().threads().read("Application", [path]() -> Threads::Call {
        return [path, file = applicationFile(path)] {
            late.remove(path);
            // What it says of running programs is no news.
            Machine::current().applications().catchUp([&] {
                post(applicationFileAnswered, nullptr, {{"Path", path}, {"File", QVariant::fromValue(file)}});
            });
        };
    });
    return {path};
}

/// The application that launched the Java runtime, when that tells programs apart.
Application javaLauncher(const RunningApplication &runtime)
{
    const Application parent = Machine::current().applications().withProcessId(runtime.parentProcessId);
    return parent && !parent->bundle.isEmpty() && !parent->bundleName.isEmpty() ? parent : nullptr;
}

} // namespace

// Inspectors show whole requirements, so these have no names there.
const Setting ProcessInfo::settings[] = {
    {.key = "Path",
     .property = {},
     .field = &ProcessInfo::readPath,
     .reading = Reading::String,
     .required = true},
    {.key = "Layer", .property = {}, .field = &ProcessInfo::targetLayer_},
    {.key = "Style", .property = {}, .field = &ProcessInfo::style_},
    {.key = "Reference",
     .property = {},
     .field = &ProcessInfo::readReference,
     .reading = Reading::Dictionary},
    {.key = "DisplayName", .property = {}, .field = &ProcessInfo::displayName_},
};
const HolderClass ProcessInfo::classObject{"ProcessInfo", &PropertyHolder::classObject, make<ProcessInfo>,
                                           settings};

ProcessInfo::ProcessInfo()
{
    const auto observe = [this](const NotificationName &name, auto handler) {
        observations_.observe(name, [handler](const Notification &notification) {
            handler(notification.info[ProcessMonitorApplicationKey].value<Application>());
        });
    };
    observe(ProcessMonitorApplicationLaunchedNotification, [this](const Application &launched) {
        if (!application_ && launched && matchesApplication(*launched))
            follow(launched);
    });
    // Another instance that still runs is not looked for: the next one that is launched counts.
    observe(ProcessMonitorApplicationTerminatedNotification, [this](const Application &terminated) {
        if (application_ && application_ == terminated)
            follow(nullptr);
    });
    observe(ProcessMonitorFrontApplicationChangedNotification,
            [this](const Application &front) { frontApplicationChanged(front); });
    observations_.observe(applicationFileAnswered, [this](const Notification &answer) {
        if (answer.info["Path"] != URL())
            return;
        const auto file = answer.info["File"].value<ApplicationFile>();
        file_.programs = file.programs; // the path stays, since others know the application by it
        file_.needsOptions = file.needsOptions;
        locateRunningApplication();
    });
}

std::shared_ptr<ProcessInfo> ProcessInfo::processInfoWithRunningApplication(const Application &application)
{
    const QString &executable = application->executable;
    const bool isWineskin = isWineskinExecutableURL(executable);
    if (isWineskin && application->activationPolicy == ActivationPolicy::Prohibited)
        return nullptr;

    const auto info = std::make_shared<ProcessInfo>();
    const QString program = applicationOfProgram(executable);
    info->file_ = program == executable ? ApplicationFile{program, ApplicationStyle::Executable}
                                        : applicationFileInTime(program);
    info->displayName_ = application->name;
    const bool isJava = isJavaExecutableURL(executable);
    if (const Application launcher = isJava ? javaLauncher(*application) : nullptr) {
        info->style_ = qint64(ApplicationStyle::Java);
        info->reference_ = {{javaBundleName, launcher->bundleName}, {javaParentPath, launcher->executable}};
        info->displayName_ = formatted("%@ (Java)", application->name);
    } else if (isWineskin) {
        info->style_ = qint64(ApplicationStyle::Wineskin);
        if (info->URL().endsWith(".app", Qt::CaseInsensitive))
            info->displayName_ = applicationNameForURL(info->URL());
    } else {
        // All the programs of a runtime share its file, all parts of an office program too, and many scripts
        // have the same name, but some have a desktop file of their own.
        const QString &bundle = application->bundle;
        const ApplicationFile entry = bundle.isEmpty() ? ApplicationFile() : applicationFileInTime(bundle);
        const bool isCommand =
            !entry.needsOptions && entry.programs.contains(QFileInfo(executable).fileName().toLower());
        if (!bundle.isEmpty() && (isJava || (bundle.endsWith(".desktop") && !isCommand)))
            info->file_ = entry;
        info->style_ = qint64(info->file_.style);
    }
    info->follow(application);
    return info;
}

std::shared_ptr<ProcessInfo> ProcessInfo::processInfoWithPath(const QString &path, qint64 layer)
{
    const auto info = std::make_shared<ProcessInfo>();
    return info->initWithDictionary({{"Path", path}, {"Layer", layer}}) ? info : nullptr;
}

std::shared_ptr<ProcessInfo> ProcessInfo::copy() const
{
    const auto info = std::make_shared<ProcessInfo>();
    info->file_ = file_;
    info->displayName_ = displayName_;
    info->style_ = style_;
    info->reference_ = reference_;
    info->targetLayer_ = targetLayer_;
    info->processLayer_ = processLayer_;
    info->targetLayerSatisfied_ = targetLayerSatisfied_;
    info->application_ = application_;
    info->interest_ = interest_;
    return info;
}

bool ProcessInfo::initWithDictionary(const QVariantMap &dictionary)
{
    if (!PropertyHolder::initWithDictionary(dictionary))
        return false;
    if (!URL().isEmpty()) {
        if (!dictionary.contains("Style"))
            style_ = qint64(file_.style);
        if (!dictionary.contains("DisplayName"))
            displayName_ = file_.name;
    }
    locateRunningApplication();
    return true;
}

bool ProcessInfo::readPath(const QVariant &path)
{
    const QString given = path.toString();
    if (given != placeholderPath)
        file_ = applicationFileInTime(given);
    return true;
}

bool ProcessInfo::readReference(const QVariant &reference)
{
    reference_ = reference.toMap();
    return true;
}

QVariantMap ProcessInfo::dictRepresentation() const
{
    QVariantMap dictionary{{"Layer", targetLayer_}};
    if (!URL().isEmpty()) {
        dictionary["Path"] = URL();
        dictionary["Style"] = style_;
        if (style() == ApplicationStyle::Java)
            dictionary["Reference"] = reference_;
    }
    if (!displayName_.isEmpty())
        dictionary["DisplayName"] = displayName_;
    return dictionary;
}

QString ProcessInfo::description() const
{
    const Layer *layer = layerWithNumber(targetLayer_);
    const char *layerName = layer ? layer->name : "";
    switch (style()) {
    case ApplicationStyle::Java:
        return formatted("%@ via \"%@\" (%@)", URL(), reference_[javaBundleName].toString(), layerName);
    case ApplicationStyle::Wineskin:
        return formatted("%@ [Wineskin-wrapped] (%@)", URL(), layerName);
    default:
        return formatted("%@ (%@)", URL(), layerName);
    }
}

bool ProcessInfo::isCopyOfProcessInfo(const ProcessInfo &other) const
{
    return isEqual(other) && targetLayer_ == other.targetLayer_;
}

/// Its file may answer late, or never, so the name that it tells is not waited for.
QString ProcessInfo::displayName() const
{
    return displayName_.isEmpty() ? shownApplicationName(URL()) : displayName_;
}

bool ProcessInfo::startsProgram(const QString &executable) const
{
    return !file_.needsOptions && isNamed(executable, file_.programs);
}

bool ProcessInfo::matchesApplication(const RunningApplication &application) const
{
    if (URL().isEmpty() ||
        (style() == ApplicationStyle::Wineskin && !isWineskinExecutableURL(application.executable)))
        return false;
    if (style() == ApplicationStyle::Java && isJavaExecutableURL(application.executable)) {
        const Application parent =
            Machine::current().applications().withProcessId(application.parentProcessId);
        return parent &&
               parent->bundleName.compare(reference_[javaBundleName].toString(), Qt::CaseInsensitive) == 0 &&
               executableURLMatchesTargetURL(parent->executable, reference_[javaParentPath].toString());
    }
    return executableURLMatchesTargetURL(application.executable, URL()) ||
           (!application.bundle.isEmpty() && isSameFileName(application.bundle, URL())) ||
           isNamed(application.executable, file_.programs);
}

void ProcessInfo::locateRunningApplication()
{
    const Applications &running = Machine::current().applications().all();
    const auto found =
        std::ranges::find_if(running, [this](const Application &each) { return matchesApplication(*each); });
    follow(found == running.end() ? nullptr : *found);
}

void ProcessInfo::follow(const Application &application)
{
    application_ = application;
    recalculateTargetLayerSatisfied();
}

void ProcessInfo::frontApplicationChanged(const Application &front)
{
    // A wrapped program runs a process without windows first and then the one that users see.
    const auto isHidden = [](const Application &application) {
        return application->activationPolicy == ActivationPolicy::Prohibited;
    };
    if (style() == ApplicationStyle::Wineskin && application_ && isHidden(application_) && front &&
        !isHidden(front) && matchesApplication(*front))
        application_ = front;
    recalculateTargetLayerSatisfied();
}

void ProcessInfo::recalculateTargetLayerSatisfied()
{
    if (!application_)
        processLayer_ = ProcessLayer::NotRunning;
    else if (isInFront())
        processLayer_ = ProcessLayer::Foreground;
    else
        processLayer_ = ProcessLayer::Background;
    updateLayerSatisfiedFlag();
}

/// One run of a program can be several applications. A desktop file is the one that the windows name, and
/// where they name none, that of its program.
bool ProcessInfo::isInFront() const
{
    const Application front = Machine::current().applications().front();
    if (!front || front->run != application_->run)
        return false;
    return !URL().endsWith(".desktop") || isSameFileName(front->bundle, URL()) ||
           (!front->isNamedByWindows && !file_.programs.isEmpty() && !file_.needsOptions);
}

void ProcessInfo::setTargetLayer(qint64 layer)
{
    targetLayer_ = layer;
    updateLayerSatisfiedFlag();
}

void ProcessInfo::updateLayerSatisfiedFlag()
{
    const Layer *layer = layerWithNumber(targetLayer_);
    using enum RunningApplications::Programs;
    const bool isAboutFront = targetLayer_ == Foreground || targetLayer_ == NotForeground;
    if (layer && !URL().isEmpty())
        interest_ = Machine::current().applications().follow(isAboutFront ? WithWindows : All);
    const bool isSatisfied = layer && layer->isSatisfied[int(processLayer_) - int(ProcessLayer::Foreground)];
    if (isSatisfied == targetLayerSatisfied_)
        return;
    targetLayerSatisfied_ = isSatisfied;
    post(ProcessInfoTargetLayerSatisfiedChanged, this);
}

QString ProcessInfo::stringForLayer(qint64 layer)
{
    const Layer *known = layerWithNumber(layer);
    return known ? localized(known->text) : "";
}
