#include "Editor/Palette/PaletteWindowController.h"

#include "Basics/Localizers.h"
#include "Basics/StartupStep.h"
#include "Editor/Palette/DeviceProblemsButton.h"
#include "Editor/Palette/PaletteLiveController.h"
#include "Editor/Shared/Commands.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Platform/PropertyLists/Values.h"

#include <QComboBox>
#include <QStackedLayout>

using namespace Platform;

namespace
{

constexpr int sourcesTag = 1, liveTag = 10;
constexpr struct {
    int tag;
    KnownText title;
    Command command;
} contents[] = {
    {sourcesTag, "Sources", Command::ShowSources},
    {liveTag, "Live", Command::ShowLive},
    {2, "Outputs", Command::ShowOutputs},
    {3, "Script", Command::ShowScripts},
    {4, "Logic", Command::ShowLogic},
    {5, "Basic Math", Command::ShowBasicMath},
    {6, "Calculations", Command::ShowCalculations},
    {7, "Timers", Command::ShowTimers},
    {8, "Extras", Command::ShowExtras},
};

constexpr auto sourceSplitViewKey = "SourceSplitViewState";
constexpr auto objectsSplitViewKey = "ObjectsSplitViewState";
constexpr auto liveSplitViewKey = "LiveSplitViewState";
constexpr auto panelKey = "PanelSelection";

class Palettes : public DockList
{
public:
    explicit Palettes(QWidget *mainWindow)
        : DockList("EditorDelegate_PaletteWindowState",
                   [=] { return new PaletteWindowController(mainWindow); })
    {
        std::vector<CommandHandler> handlers{{Command::NewPalette, [this] { showContent(0); }}};
        for (const auto &content : contents)
            handlers.push_back({content.command, [this, tag = content.tag] { showContent(tag); }});
        Commands::offer(nullptr, handlers);
    }

    ~Palettes() override
    {
        Commands::withdraw({Command::NewPalette});
        for (const auto &content : contents)
            Commands::withdraw({content.command});
    }
};

} // namespace

std::unique_ptr<DockList> PaletteWindowController::restoreAll(QWidget *mainWindow)
{
    return std::make_unique<Palettes>(mainWindow);
}

PaletteWindowController::PaletteWindowController(QWidget *mainWindow)
    : PaletteDock(localized("Palette"), mainWindow),
      popUp_(new QComboBox),
      panels_(new QStackedLayout),
      sources_(new PaletteSourceController),
      objects_(new PaletteObjectController),
      live_(new PaletteLiveController)
{
    postStartupStep(nullptr, localized("Building Palette…"));
    Widgets::setName(*popUp_, localized("Category"));
    popUp_->setFocusPolicy(Qt::TabFocus);
    for (const auto &content : contents)
        popUp_->addItem(localized(content.title), content.tag);
    connect(popUp_, &QComboBox::activated, this, [this] { showContent(popUp_->currentData().toInt()); });

    using namespace Layout;
    setWidget(widgetOf(column({bar({column({popUp_, new DeviceProblemsButton(this)})}), panels_}, 0)));
    panels_->addWidget(sources_);
    panels_->addWidget(objects_);
    panels_->addWidget(live_);

    setWindowTitle(popUp_->currentText());
    setMinimumWidth(208); // a block beside a scroll bar
    // Their places, and the height that they are for.
    const bool isHigh = hasRoomForColumns(*screen());
    const int height = 600, devices = isHigh ? 106 : 62, lastDivider = height - (isHigh ? 190 : 60);
    sources_->setDividerPositions({devices, lastDivider, height});
    objects_->setDividerPositions({lastDivider, height});
    live_->setDividerPositions({lastDivider, height});
    for (const auto &[view, name] : {std::pair<VXSplitView *, const char *>(sources_, "PaletteSources"),
                                     {objects_, "PaletteObjects"},
                                     {live_, "PaletteLive"}}) {
        view->setAutosaveName(name); // where earlier versions kept them
        view->setAutosaveName({});
    }
}

void PaletteWindowController::showContent(int tag)
{
    const int index = popUp_->findData(tag);
    if (index < 0)
        return;
    popUp_->setCurrentIndex(index);
    setWindowTitle(popUp_->currentText());
    const auto *old = static_cast<PaletteContentController *>(panels_->currentWidget());
    PaletteContentController *panel = sources_;
    if (tag == liveTag) {
        panel = live_;
    } else if (tag != sourcesTag) {
        objects_->buildContentForIdentifier(tag);
        panel = objects_;
    }
    panels_->setCurrentWidget(panel);
    // Before the window is shown, the panels have no heights, only the places of their dividers.
    if (panel != old && isVisible())
        panel->setDescriptionPanelHeight(old->descriptionPanelHeight());
    live_->setActive(panel == live_);
}

void PaletteWindowController::closeEvent(QCloseEvent *event)
{
    live_->setActive(false);
    PaletteDock::closeEvent(event);
}

QVariantMap PaletteWindowController::stateToRestore() const
{
    QVariantMap state;
    state.insert(sourceSplitViewKey, sources_->stateAsString());
    state.insert(objectsSplitViewKey, objects_->stateAsString());
    state.insert(liveSplitViewKey, live_->stateAsString());
    state.insert(panelKey, popUp_->currentData());
    return state;
}

void PaletteWindowController::restoreWindowState(const QVariantMap &state)
{
    const auto restore = [](VXSplitView &view, const QVariant &text) {
        if (text.typeId() == QMetaType::QString && !text.toString().isEmpty())
            view.setStateWithString(text.toString());
    };
    restore(*sources_, state[sourceSplitViewKey]);
    restore(*objects_, state[objectsSplitViewKey]);
    restore(*live_, state[liveSplitViewKey]);
    if (const auto tag = intValue(state[panelKey]))
        showContent(*tag);
}
