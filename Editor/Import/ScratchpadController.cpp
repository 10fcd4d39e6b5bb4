#include "Editor/Import/ScratchpadController.h"

#include "Basics/CorvaneUndoManager.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Machine.h"
#include "Programming/MIDI/MIDIController.h"
#include "Programming/Output/LaunchServiceElement.h"

#include <QFileInfo>
#include <QPointer>
#include <QProgressBar>
#include <QScrollArea>

using namespace Platform;

namespace
{

constexpr int windowWidth = 460;
constexpr int highestDescription = 300; ///< a longer one scrolls

void handOver(const ExportFile::Import &import)
{
    const StandsAlone step;
    ExportFile::importDeviceTypes(import);
    MIDIController::importMIDIOutputs({}); // no file carries any
    const auto items = ProgrammingItems::importProgramming(*import.rootGroup);
    post(ScratchpadControllerImport, nullptr, {{ScratchpadControllerItemsKey, QVariant::fromValue(items)}});
}

} // namespace

bool ScratchpadController::importContentsOf(const QString &path, const QString &title)
{
    const auto import = ExportFile::read(path);
    if (!import || (!import->hasProgramming() && import->deviceTypes.empty()))
        return false;
    as<ElementCollection>(import->rootGroup->childAtIndex(0))->setTitle(title);
    handOver(*import);
    return true;
}

ScratchpadController::ScratchpadController(const QString &path, QWidget *mainWindow)
    : QDialog(mainWindow),
      path_(path),
      primaryText_(Widgets::heading()),
      secondaryText_(Widgets::label()),
      progressIndicator_(new QProgressBar),
      importButton_(Widgets::button(localized("Import"), [this] { accept(); })),
      cancelButton_(Widgets::button(localized("Cancel"), [this] { reject(); }))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(localized("Import: %@", QFileInfo(path).completeBaseName()));
    secondaryText_->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    progressIndicator_->setRange(0, 0);
    progressIndicator_->setAccessibleName(localized("Progress"));
    importButton_->setEnabled(false);

    using namespace Layout;
    fill(*this,
         column({primaryText_, growing(scrolling(secondaryText_)), progressIndicator_,
                 Widgets::dialogButtons(importButton_, cancelButton_)},
                edge),
         edge);
    showTexts(localized("Verifying the contents of '%@' …", QFileInfo(path).fileName()), {});
    moveToAlertPositionOnScreen(*this, mainWindow->screen());
    readInBackground();
}

/// Elements are built on the main thread only: their registries have no locks.
void ScratchpadController::readInBackground()
{
    Machine::current().threads().read("Import", [window = QPointer(this), path = path_] {
        return [window, file = ExportFile::propertyListIn(path)] {
            if (window && window->isVisible())
                window->updateImportWindow(file);
        };
    });
}

void ScratchpadController::updateImportWindow(const QVariant &file)
{
    const QString name = QFileInfo(path_).fileName();
    import_ = ExportFile::read(path_, file);
    progressIndicator_->hide();
    importButton_->setEnabled(true);
    importButton_->setFocus();
    if (import_ && import_->hasProgramming()) {
        QStringList information{import_->programmingDescription};
        if (!import_->rootGroup->allDescendantsOfKind<LaunchServiceElement>().empty())
            information.prepend(
                localized("It has blocks that run scripts or open files, applications or web pages."));
        if (import_->isPartlyRead)
            information.prepend(localized("Some of it could not be read and is left out."));
        showTexts(localized("Would you like to import programming from '%@'?", name),
                  information.join("\n\n").trimmed());
    } else if (import_ && !import_->deviceTypes.empty()) {
        showTexts(localized("Would you like to import controller information for the %@?",
                            shortened(import_->deviceTypeName, 200)),
                  import_->deviceTypeDescription);
    } else {
        import_.reset();
        Widgets::prepareButton(*importButton_, localized("Close"), {}, {});
        cancelButton_->hide();
        showTexts(localized("The file '%@' does not contain data that can be imported.", name), {});
    }
}

void ScratchpadController::showTexts(const QString &primary, const QString &secondary)
{
    primaryText_->setText(primary);
    secondaryText_->setText(shortened(secondary, 20'000));
    auto *description = findChild<QScrollArea *>();
    description->setVisible(!secondary.isEmpty());
    description->setFixedHeight(
        std::clamp(secondaryText_->heightForWidth(windowWidth - 2 * Layout::edge), 0, highestDescription));
    layout()->activate();
    setFixedSize(windowWidth, layout()->totalHeightForWidth(windowWidth));
}

void ScratchpadController::accept()
{
    if (const auto import = std::exchange(import_, {}))
        handOver(*import);
    QDialog::accept();
}
