#include "Editor/Inspector/Panels/ApplicationChooser.h"

#include "Applications/ApplicationFiles.h"
#include "Basics/CorvaneUndoManager.h"
#include "Editor/Inspector/Panels/ApplicationDialog.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Platform/Launcher.h"
#include "Platform/Machine.h"
#include "Programming/Output/LaunchServiceElement.h"

#include <QComboBox>
#include <QStandardItemModel>

using namespace Inspector;
using namespace Platform;

namespace
{

/// What the last item holds in place of an application.
const QString otherApplication = "other";

} // namespace

ApplicationChooser::ApplicationChooser(PropertiesController &controller, const Forms::Control &control)
    : ControlView(controller, control), popUp_(new Widgets::WithoutWheel<QComboBox>)
{
    addMain(popUp_);
    popUp_->setFocusPolicy(Qt::TabFocus);
    popUp_->setMinimumHeight(Layout::rowHeight);
    popUp_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    popUp_->setMaxVisibleItems(24);
    popUp_->setEnabled(false);
    connect(popUp_, &QComboBox::activated, this, &ApplicationChooser::itemChosen);
}

void ApplicationChooser::display(const QVariant &)
{
    std::vector<RemoteResourcePair> pairs;
    for (const auto &element : controller_.elements()) {
        const auto &block = static_cast<const LaunchServiceElement &>(*element);
        if (const QUrl resource = block.normalizedResourceURL(); !resource.isEmpty())
            pairs.push_back({resource, block.applicationURL().toLocalFile()});
    }
    if (std::exchange(remoteResourcePairs_, pairs) == pairs)
        return;
    if (openPanel_)
        openPanel_->close();
    updateMenu();
}

// Finding the applications

void ApplicationChooser::updateMenu()
{
    QList<QUrl> resources;
    QStringList applications;
    for (const auto &[resource, application] : remoteResourcePairs_) {
        if (!finderItemInfoCache_.contains(resource))
            resources << resource;
        if (!application.isEmpty() && !faces_.contains(application))
            applications << application;
    }
    if (resources.isEmpty() && applications.isEmpty())
        fillMenu();
    else if (!std::exchange(isLookingUp_, true)) // one at a time, however fast an address is typed
        lookUp(resources, applications);
}

void ApplicationChooser::lookUp(const QList<QUrl> &resources, QStringList applications)
{
    const Launcher &launcher = Machine::current().launcher();
    Machine::current().threads().read("Applications", [=, &launcher, self = std::weak_ptr(self_)]() mutable {
        QHash<QUrl, RemoteResourceInfo> found;
        for (const QUrl &resource : resources) {
            const QString path = resource.toLocalFile();
            found[resource] = {isApplicationFile(path), launcher.applicationsFor(resource)};
            applications += found[resource].applications;
            if (found[resource].isApplication)
                applications << path;
        }
        QHash<QString, ApplicationFace> faces;
        for (const QString &path : std::as_const(applications))
            faces[path] = {applicationNameForURL(path), applicationIconForURL(path)};
        return [self, found, faces] {
            if (const auto chooser = self.lock()) {
                (*chooser)->isLookingUp_ = false;
                (*chooser)->finderItemInfoCache_.insert(found);
                (*chooser)->faces_.insert(faces);
                (*chooser)->updateMenu();
            }
        };
    });
}

std::optional<QString> ApplicationChooser::commonDefault() const
{
    QSet<QString> defaults;
    for (const auto &[resource, application] : remoteResourcePairs_) {
        const RemoteResourceInfo info = finderItemInfoCache_[resource];
        defaults << (info.isApplication ? resource.toLocalFile() : info.applications.value(0));
    }
    return defaults.size() == 1 ? std::optional(*defaults.begin()) : std::nullopt;
}

QString ApplicationChooser::titleOf(const QString &path, const QStringList &shown) const
{
    const QString name = faces_[path].name;
    const bool hasNamesake = std::ranges::any_of(
        shown, [&](const QString &other) { return other != path && faces_[other].name == name; });
    return hasNamesake ? name + " — " + path.section('/', 0, -2) + '/' : name;
}

QIcon ApplicationChooser::iconOf(const QString &path) const
{
    return applicationIconNamed(faces_[path].icon);
}

// The menu

void ApplicationChooser::fillMenu()
{
    popUp_->clear();
    popUp_->setEnabled(!remoteResourcePairs_.empty());
    if (!remoteResourcePairs_.empty()) {
        QStringList custom, common = finderItemInfoCache_[remoteResourcePairs_.front().resource].applications;
        bool hasRecommended = false;
        for (const auto &[resource, application] : remoteResourcePairs_) {
            const QStringList recommended = finderItemInfoCache_[resource].applications;
            if (!application.isEmpty() && !recommended.contains(application))
                custom << application;
            common.removeIf([&](const QString &each) { return !recommended.contains(each); });
            hasRecommended |= !recommended.isEmpty();
        }
        const QStringList shown = custom + common;
        if (!custom.isEmpty())
            addApplications("Custom", custom, shown);
        addDefault(shown);
        if (hasRecommended)
            addApplications("Recommended", common, shown);
        addItem(shown.isEmpty() && commonDefault() == "" ? localized("Choose application…")
                                                         : localized("Choose other application…"),
                otherApplication);
    }
    selectChosen();
}

void ApplicationChooser::addDefault(const QStringList &shown)
{
    const std::optional<QString> common = commonDefault();
    const auto opensItself = [this](const auto &pair) {
        return finderItemInfoCache_[pair.resource].isApplication;
    };
    if (common == "") {
        // This row can be chosen, or there would be no way back from a custom application.
        addItem(localized("No default application"), "");
    } else {
        addItem(localized("Default"));
        if (std::ranges::all_of(remoteResourcePairs_, opensItself))
            common ? addItem(localized("Open %@", faces_[*common].name), "", iconOf(*common))
                   : addItem(localized("Open selected items"), "");
        else
            common ? addItem(titleOf(*common, shown), "", iconOf(*common))
                   : addItem(localized("Use default applications"), "");
    }
    popUp_->insertSeparator(popUp_->count());
}

void ApplicationChooser::addApplications(KnownText heading, QStringList paths, const QStringList &shown)
{
    paths.removeDuplicates();
    std::ranges::sort(paths, {}, [this](const QString &path) {
        return std::pair(faces_[path].name.toLower(), path.toLower());
    });
    addItem(localized(heading));
    for (const QString &path : std::as_const(paths)) {
        addItem(titleOf(path, shown) + (commonDefault() == path ? localized(" (Default)") : QString()), path,
                iconOf(path));
        popUp_->setItemData(popUp_->count() - 1, Widgets::toolTip(path), Qt::ToolTipRole);
    }
    if (paths.isEmpty())
        addItem(localized("No common recommended applications"));
    popUp_->insertSeparator(popUp_->count());
}

void ApplicationChooser::addItem(const QString &title, const QVariant &application, const QIcon &icon)
{
    popUp_->addItem(icon, title, application);
    static_cast<QStandardItemModel *>(popUp_->model())
        ->item(popUp_->count() - 1)
        ->setEnabled(application.isValid());
}

/// Where the blocks differ none is selected, and those that any of them has are in italics.
void ApplicationChooser::selectChosen()
{
    QSet<int> chosen;
    for (const auto &[resource, application] : remoteResourcePairs_)
        chosen << popUp_->findData(application);
    popUp_->setPlaceholderText(chosen.size() > 1 ? differingText() : QString());
    popUp_->setCurrentIndex(chosen.size() == 1 ? *chosen.begin() : -1);
    QFont italic;
    italic.setItalic(true);
    for (const int index : chosen.size() > 1 ? chosen : QSet<int>())
        popUp_->setItemData(index, italic, Qt::FontRole);
}

// Choosing

void ApplicationChooser::itemChosen()
{
    const QVariant item = popUp_->currentData();
    if (item == otherApplication)
        openPanel_ = chooseApplications(this, localized("Choose an application to open the file or folder."),
                                        ApplicationUse::OpenFile, [this](const QStringList &paths) {
                                            openPanel_ = nullptr;
                                            choose(paths.first());
                                        });
    else if (item.isValid())
        choose(item.toString());
    selectChosen();
}

void ApplicationChooser::choose(const QString &application)
{
    const QVariant url = application.isEmpty() ? nullMarker() : QUrl::fromLocalFile(application);
    controller_.write([&](const Forms::Values &) {
        return Forms::Values{{LaunchServiceElement::applicationURLKey, url}};
    });
}
