#include "Editor/Workspace/CollectionWSController.h"

#include "Devices/Types/DeviceType.h"
#include "Editor/Page/PageView.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Workspace/DragScroll.h"
#include "Editor/Workspace/GroupBackground.h"
#include "Editor/Workspace/Panes/Panes.h"
#include "Kit/Layout.h"
#include "Programming/Configurations/USBMousePage.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/VirtualDevices/VirtualDeviceKinds.h"

#include <QScrollArea>

using namespace Platform;

namespace
{

class GroupWSController : public CollectionWSController
{
public:
    explicit GroupWSController(const Topic &topic)
        : CollectionWSController(topic), background_(new GroupBackground(as<ElementGroup>(topic), *this))
    {
        QScrollArea *area = Layout::scrolling(background_);
        setContent(area);
        new DragScroll(*area, *background_);
        setFocusProxy(background_);
    }

    QString title() const override
    {
        return as<RootGroup>(topic()) ? localized("Programming") : CollectionWSController::title();
    }
    void refreshViews() override { background_->refresh(); }

private:
    GroupBackground *background_;
};

class PageWSController : public CollectionWSController
{
public:
    explicit PageWSController(const Topic &topic) : CollectionWSController(topic), view_(new PageView)
    {
        setContent(view_);
    }

    void refreshViews() override { view_->displayPage(as<ElementPage>(topic())); }
    void willBeReleased() override { view_->displayPage(nullptr); }

    bool acceptBlocks(const QMimeData &dragged, const std::optional<QPoint> &globalPosition) override
    {
        const QWidget *surface = view_->viewport();
        const bool isOnPage =
            globalPosition && surface->rect().contains(surface->mapFromGlobal(*globalPosition));
        return view_->doAcceptActionElementDrag(dragged, isOnPage ? globalPosition : std::nullopt);
    }

    void pasteBlocks() override { Commands::perform(Command::Paste, view_); }

    void showReplayed(const Blocks &blocks) override
    {
        const QRectF &visible = view_->editor().visibleRect;
        const auto isInSight = [&](const auto &block) {
            return visible.contains(block->elementBounds(false));
        };
        // Of more than there is room for, one is enough.
        if (boundsOfChildren(blocks).size().boundedTo(visible.size()) == boundsOfChildren(blocks).size())
            view_->scrollToBlocks(blocks);
        else if (std::ranges::none_of(blocks, isInSight))
            view_->scrollToBlocks({blocks.front()});

        Blocks present = blocks;
        std::erase_if(present, [this](const auto &block) { return block->parent() != topic(); });
        if (present.empty())
            return;
        PageSelection &selection = view_->editor().selection;
        if (without(present, selection.blocks()).size() == present.size())
            selection.select(present);
        else
            selection.announce(); // the inspectors may show the page
    }

private:
    PageView *view_;
};

struct PaneKind {
    const Class &shown;
    CollectionWSController *(*make)(const CollectionWSController::Topic &topic);
};

template <class Shown, class Pane>
constexpr PaneKind pane()
{
    return {Shown::classObject,
            [](const auto &topic) -> CollectionWSController * { return new Pane(topic); }};
}

/// The first that fits holds, so a class stands before its base.
const PaneKind paneKinds[] = {
    pane<ElementGroup, GroupWSController>(),
    pane<ElementPage, PageWSController>(),
    {USBMousePage_BlizzardMouse::classObject, Panes::gamingMouseConfiguration},
    {USBMousePage::classObject, Panes::mouseConfiguration},
    {ControllerPage::classObject, Panes::configuration},
    {VirtualMouse::classObject, Panes::virtualMouse},
    {VirtualJoystick::classObject, Panes::virtualJoystick},
    {VirtualPointer::classObject, Panes::virtualTablet},
    {DeviceType::classObject, Panes::deviceType},
};

} // namespace

CollectionWSController *CollectionWSController::controllerFor(const Topic &topic)
{
    for (const PaneKind &kind : paneKinds) {
        if (topic && topic->isKindOf(kind.shown))
            return kind.make(topic);
    }
    return new CollectionWSController(topic);
}

CollectionWSController::CollectionWSController(Topic topic) : topic_(std::move(topic)) {}

QString CollectionWSController::title() const
{
    const auto element = as<CorvaneElement>(topic_);
    return element ? element->title() : QString();
}

QString CollectionWSController::stateText() const
{
    const auto element = as<CorvaneElement>(topic_);
    return element ? element->localizedEnabledState() : QString();
}

void CollectionWSController::setContent(QWidget *view)
{
    Layout::fill(*this, view);
    setFocusProxy(view);
}
