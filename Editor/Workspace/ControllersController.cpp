#include "Editor/Workspace/ControllersController.h"

#include "Basics/CorvaneUndoManager.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Shared/EditorResources.h"
#include "Editor/Transfer/ExportFile.h"
#include "Editor/Workspace/ItemCommands.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"
#include "Peribus/Peribus.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QListWidget>
#include <QMenu>
#include <QPainter>
#include <QRegularExpression>

using namespace Platform;

namespace
{

KnownDevicesController &knownDevices() { return KnownDevicesController::sharedController(); }

class TypeList : public QListWidget
{
public:
    explicit TypeList(CategoryController &category) : category_(category)
    {
        setFrameShape(NoFrame);
        setSelectionMode(ExtendedSelection);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setIconSize({16, 16});
    }

private:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Delete)
            Commands::perform(Command::Delete, this);
        else if (event->key() == Qt::Key_Escape)
            Commands::perform(Command::DeselectAll, this);
        else
            QListWidget::keyPressEvent(event);
    }

    void contextMenuEvent(QContextMenuEvent *event) override
    {
        QPoint place = event->pos();
        if (event->reason() != QContextMenuEvent::Mouse)
            place = visualRect(currentIndex()).center();
        else if (QListWidgetItem *row = itemAt(place); row && !row->isSelected())
            setCurrentItem(row, QItemSelectionModel::ClearAndSelect);
        auto *menu = new QMenu(this);
        category_.fillActionMenu(*menu);
        ItemCommands::popUp(menu, viewport()->mapToGlobal(place));
    }

    void paintEvent(QPaintEvent *event) override
    {
        QListWidget::paintEvent(event);
        if (count() > 0)
            return;
        QPainter painter(viewport());
        painter.setPen(Look::text(72));
        painter.drawText(viewport()->rect() - Layout::edge * QMargins(1, 1, 1, 1),
                         Qt::AlignCenter | Qt::TextWordWrap,
                         localized("Devices are listed here once they have been connected."));
    }

    CategoryController &category_;
};

} // namespace

ControllersController::ControllersController(Host &host)
    : CategoryController(host), list_(new TypeList(*this))
{
    list_->setAccessibleName(title());
    QObject::connect(list_.get(), &QListWidget::itemSelectionChanged, [this] { showSelection(); });
    const auto withSelection = [this] { return CommandState{canExportCurrentSelection()}; };
    Commands::offer(listView(),
                    {{Command::Delete, [this] { deleteSelection(); }, withSelection},
                     {Command::CopyIdentifier, [this] { copyIdentifier(); }, withSelection},
                     {Command::DeselectAll, [this] { list_->clearSelection(); }, withSelection},
                     {Command::SelectAll, [this] { list_->selectAll(); },
                      [this] { return CommandState{selectedDeviceTypes().size() < rows_.size()}; }}});
    // A virtual device that comes again may have another name.
    for (const NotificationName &name :
         {DeviceTypesControllerTypeListChangedNotification, SourceControllerSourceListDidChangeNotification})
        observations_.observe(name, [this](const Notification &) { reload_.request(); });
    reload();
}

ControllersController::~ControllersController() { list_->blockSignals(true); }

QWidget *ControllersController::listView() const { return list_.get(); }

void ControllersController::fillActionMenu(QMenu &menu)
{
    using enum Command;
    Commands::addTo(menu, {CopyIdentifier, Delete, Separator, SelectAll, DeselectAll, Separator, Export},
                    listView());
}

void ControllersController::becomeCurrentController()
{
    CategoryController::becomeCurrentController();
    if (rows_.size() == 1)
        list_->setCurrentRow(0);
    showSelection();
}

DeviceTypeVersions ControllersController::selectedDeviceTypes() const
{
    DeviceTypeVersions types;
    for (int row = 0; row < list_->count(); ++row)
        if (list_->item(row)->isSelected())
            types.push_back(rows_[size_t(row)]);
    return types;
}

/// The same kinds stay selected, also where an import has put another record in the place of one.
void ControllersController::reload()
{
    std::set<QString> selected;
    for (const auto &type : selectedDeviceTypes())
        selected.insert(DeviceTypesController::keyStringForDevice(*type));
    rows_.clear();
    for (const DeviceTypeVersions &versions : knownDevices().deviceTypesByStandardName())
        rows_.push_back(versions.front());

    QSignalBlocker quiet(list_.get());
    while (list_->count() > std::ssize(rows_))
        delete list_->takeItem(list_->count() - 1);
    for (int index = 0; const auto &type : rows_) {
        QListWidgetItem *row = index < list_->count() ? list_->item(index) : new QListWidgetItem(list_.get());
        row->setText(formatted("%@ (%@)", type->standardProduct(),
                               Peribus::nameOfUsagePage(type->usagePage(), type->usage())));
        row->setToolTip(Widgets::toolTip(row->text()));
        row->setIcon(Look::listIcon(EditorResources::sharedResources().imageNameForDevice(type.get())));
        row->setSizeHint({0, Layout::rowHeight});
        row->setSelected(selected.contains(DeviceTypesController::keyStringForDevice(*type)));
        if (row->isSelected() && selected.size() == 1)
            list_->setCurrentItem(row, QItemSelectionModel::NoUpdate);
        ++index;
    }
    quiet.unblock();
    showSelection();
}

void ControllersController::selectReturned()
{
    const std::set<std::shared_ptr<DeviceType>> former(rows_.begin(), rows_.end());
    reload();
    QSignalBlocker quiet(list_.get());
    if (std::ranges::any_of(rows_, [&](const auto &type) { return !former.contains(type); }))
        for (int row = 0; row < list_->count(); ++row)
            list_->item(row)->setSelected(!former.contains(rows_[size_t(row)]));
    quiet.unblock();
    showSelection();
}

void ControllersController::showSelection()
{
    const DeviceTypeVersions types = selectedDeviceTypes();
    changeTopic(types.size() == 1 ? types.front() : nullptr);
    Commands::statesChanged();
}

void ControllersController::deleteSelection()
{
    const DeviceTypeVersions types = selectedDeviceTypes();
    list_->clearSelection();
    const StandsAlone step;
    for (const auto &type : types)
        knownDevices().doDeleteDeviceType(type, true);
}

void ControllersController::copyIdentifier() const
{
    QStringList labels;
    for (const auto &type : selectedDeviceTypes()) {
        const auto master = knownDevices().masterDeviceTypeForDevice(*type);
        labels << (master ? master : type)->descriptiveLabel();
    }
    QApplication::clipboard()->setText(labels.join('\n'));
}

QString ControllersController::defaultExportFilename() const
{
    const DeviceTypeVersions types = selectedDeviceTypes();
    if (types.empty())
        return CategoryController::defaultExportFilename();
    const auto plain = [](QString name) { return name.remove(QRegularExpression("[^a-zA-Z0-9]")); };
    const DeviceType &type = *types.front();
    return formatted("%@_%@_%lu_%lu_%04lX", plain(type.manufacturer()), plain(type.product()),
                     type.vendorID(), type.productID(), type.version());
}

QVariantMap ControllersController::scratchpadDictionary(bool everything, const QString &userDescription) const
{
    if (!everything)
        return ExportFile::contentOfDeviceTypes(selectedDeviceTypes(), userDescription);
    DeviceTypeVersions types;
    for (const DeviceTypeVersions &versions : knownDevices().deviceTypesByStandardName())
        types.insert(types.end(), versions.begin(), versions.end());
    return ExportFile::contentOfDeviceTypes(types, userDescription);
}
