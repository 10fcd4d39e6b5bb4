#include "Editor/Workspace/GroupPageController.h"

#include "Basics/CorvaneUndoManager.h"
#include "Editor/Shared/Selection.h"
#include "Editor/Shared/WorkingPlace.h"
#include "Editor/Transfer/BlockTransfer.h"
#include "Editor/Transfer/ExportFile.h"
#include "Editor/Workspace/CollectionWSController.h"
#include "Programming/Modifiers/ModifiedActionElement.h"
#include "Programming/Page/ElementPage.h"

#include <QApplication>
#include <QLineEdit>
#include <QScopedValueRollback>

#include <unordered_set>

using namespace Platform;
using namespace ProgrammingItems;

namespace
{

Item firstOfKind(const Items &items, const Class &kind)
{
    const auto found = std::ranges::find_if(items, [&](const Item &item) { return item->isKindOf(kind); });
    return found == items.end() ? nullptr : *found;
}

} // namespace

GroupPageController::GroupPageController(Host &host, QWidget &workspace)
    : CategoryController(host), outline_(new GroupPageOutline(*this))
{
    if (const Item first = shownGroup()->childAtIndex(0))
        outline_->selectItems({first});
    offerCommands(workspace);

    observations_.observe(Selection::ElementCollectionSelectionChangedNotification,
                          [this](const Notification &) { followSelection(); });
    followReplays();
}

void GroupPageController::offerCommands(QWidget &workspace)
{
    Commands::offer(&workspace, creatingHandlers());
    Commands::offer(listView(), editingHandlers());
    const auto pasteEither = [this] {
        if (ItemTransfer::clipboardHasItems())
            paste();
        else
            host_.currentPane().pasteBlocks();
    };
    Commands::offer(listView(),
                    {{Command::Paste, pasteEither,
                      [this] { return CommandState{ItemTransfer::clipboardHasItems() || canPasteBlocks()}; }},
                     {Command::SelectAll, [this] { outline_->selectAll(); },
                      [this] { return CommandState{!outline_->isAllSelected()}; }},
                     {Command::DeselectAll, [this] { select({}); },
                      [this] { return CommandState{!chosenItems().empty()}; }}});
}

bool GroupPageController::canPasteBlocks() const
{
    const Items items = chosenItems();
    return items.size() == 1 && as<ElementPage>(items.front()) && ItemTransfer::clipboardHasBlocks();
}

void GroupPageController::fillMenu(QMenu &menu)
{
    fillItemMenu(menu, listView());
    Commands::addTo(menu, {Command::Separator, Command::Export}, listView());
}

void GroupPageController::becomeCurrentController()
{
    CategoryController::becomeCurrentController();
    outlineSelectionDidChange();
}

void GroupPageController::resignCurrentController()
{
    Selection::announce({});
    CategoryController::resignCurrentController();
}

// The selection

Items GroupPageController::chosenItems() const
{
    // The rows follow the programming only after the turn.
    Items items = outline_->selectedItems();
    std::erase_if(items, [](const Item &item) { return !isInProgramming(*item); });
    return items;
}

Group GroupPageController::parentForNewElement() const
{
    return ProgrammingItems::parentForNewElement(chosenItems());
}

void GroupPageController::didChangeItems(const Items &added)
{
    // The menu bar makes new items also while another category is shown.
    host_.showProgramming();
    select(added);
    if (!added.empty())
        outline_->setFocus(); // keys are for them, not for the page that was left
}

void GroupPageController::didAddVirtualDevice(const Item & /*added*/)
{
    host_.currentPane().setFocus();
    if (auto *name = qobject_cast<QLineEdit *>(QApplication::focusWidget()))
        name->selectAll(); // what is typed replaces it
}

void GroupPageController::showImported(const Items &items)
{
    didChangeItems(items);
    outline_->expandItem(items.front());
}

void GroupPageController::followReplays()
{
    const auto observe = [this](const NotificationName &name, const auto &note) {
        observations_.observe(name, [note](const Notification &notification) {
            const auto undoManager = CorvaneUndoManager::currentUndoManager();
            if (undoManager->isUndoing() || undoManager->isRedoing())
                note(notification);
        });
    };
    observe(ElementCollectionChildrenWillChangeNotification, [this](const Notification &change) {
        const Items before = as<ElementCollection>(change.sender)->children();
        const Items after = change.info[ElementCollectionNewChildArrayKey].value<Items>();
        const auto addMissing = [this](const Items &from, const Items &in) {
            const std::unordered_set<Item> staying(in.begin(), in.end());
            std::ranges::copy_if(from, std::back_inserter(replayed_.moved),
                                 [&](const Item &each) { return !staying.contains(each); });
        };
        addMissing(before, after);
        addMissing(after, before);
    });
    observe(ActionElementConnectionChanged, [this](const Notification &change) {
        replayed_.rewired.push_back(shared(as<ActionElement>(change.sender)));
    });
    observe(ModifierRequirementChanged, [this](const Notification &change) {
        replayed_.requiring.push_back(shared(as<ActionElement>(change.sender)));
    });
}

void GroupPageController::showReplayed(const UndoManager::Targets &targets)
{
    host_.showProgramming();
    const auto [moved, rewired, requiring] = std::exchange(replayed_, {});
    // A Modifier keeps the list of the blocks that require it, but only they show that.
    Items changed = elementsShowing(moved.empty() && !requiring.empty() ? requiring : targets);
    if (!requiring.empty())
        std::erase_if(changed, [](const Item &each) { return as<ModifierElement>(each) != nullptr; });
    Items groups, panes, rows;
    Blocks blocks;
    for (const Item &element : changed) {
        const auto block = as<ActionElement>(element);
        const Item item = block ? element->parent() : element;
        if (block)
            blocks.push_back(block);
        auto &place = !block && outline_->isOutdated(*item) ? rows : as<ElementGroup>(item) ? groups : panes;
        if (!std::ranges::count(place, item))
            place.push_back(item);
    }
    for (const Item &element : moved) {
        if (const auto block = as<ActionElement>(element))
            blocks.push_back(block);
        else if (isInProgramming(*element))
            rows.push_back(element);
    }

    const Items chosen = chosenItems();
    // The outline shows what a group has, as long as one is in it.
    const auto isInSight = [&](const Item &group) {
        return group == shownGroup() || std::ranges::any_of(chosen, [&](const Item &item) {
                   return item == group || item->hasAncestor(group.get());
               });
    };
    if (panes.empty() && rows.empty() && !groups.empty() && std::ranges::none_of(groups, isInSight))
        panes = {groups.front()};
    if (!panes.empty() && !std::ranges::is_permutation(panes, chosen))
        select(panes);
    if (!rows.empty()) {
        outline_->synchronize();
        outline_->scrollToItem(rows.front());
    }
    if (blocks.empty())
        blocks = rewired;
    if (blocks.empty())
        return;
    host_.currentPane().showReplayed(blocks);
    if (WorkingPlace::widget() == outline_.get())
        host_.currentPane().setFocus(); // Delete is for the blocks that are marked now, not for their page
}

void GroupPageController::select(const Items &items)
{
    outline_->selectItems(items);
    outlineSelectionDidChange();
}

void GroupPageController::outlineSelectionDidChange()
{
    // The pane first: a page that goes or comes may speak of its own selection.
    const QScopedValueRollback announcing(isAnnouncing_, true);
    showSelection();
    Selection::announce(shownSelection_);
}

void GroupPageController::showSelection()
{
    shownSelection_ = chosenItems();
    if (shownSelection_.empty())
        changeTopic(shownGroup());
    else
        changeTopic(shownSelection_.size() == 1 ? shownSelection_.front() : nullptr);
    Commands::statesChanged();
}

void GroupPageController::followProgramming()
{
    outline_->synchronize();
    if (!std::ranges::is_permutation(chosenItems(), shownSelection_))
        outlineSelectionDidChange();
}

void GroupPageController::followSelection()
{
    const Items announced = Selection::current();
    if (isAnnouncing_ || announced.empty() || !isInProgramming(*announced.front()))
        return;
    const QScopedValueRollback following(isAnnouncing_, true);
    outline_->selectItems({announced.front()});
    showSelection();
}

void GroupPageController::toggleEnabledState(const Item &item)
{
    const Items selected = chosenItems();
    const StandsAlone step;
    setEnabled(std::ranges::count(selected, item) ? selected : Items{item}, !areAllEnabled({item}));
    followProgramming();
}

void GroupPageController::toggleDebugState(const Item &item)
{
    if (const Group group = as<ElementGroup>(item))
        group->setDebug(!group->debug());
    followProgramming();
}

// Drops

Qt::DropAction GroupPageController::validateDrop(const QMimeData &data, const DropPlace &place)
{
    const Group group = as<ElementGroup>(place.item);
    switch (ItemTransfer::contentOf(data)) {
    case ItemTransfer::OutlineItems:
        return group && canMove(ItemTransfer::draggedItems(data), *group) ? Qt::MoveAction : Qt::IgnoreAction;
    case ItemTransfer::Device:
        return group ? Qt::CopyAction : Qt::IgnoreAction;
    case ItemTransfer::Blocks:
        return !place.childIndex && (group || as<ElementPage>(place.item)) ? Qt::CopyAction
                                                                           : Qt::IgnoreAction;
    case ItemTransfer::Nothing:
        break;
    }
    return Qt::IgnoreAction;
}

bool GroupPageController::acceptDrop(const QMimeData &data, const DropPlace &place)
{
    const StandsAlone step;
    const ItemTransfer::Content content = ItemTransfer::contentOf(data);
    if (content == ItemTransfer::Blocks)
        return dropBlocks(data, place.item, {});

    const Group group = as<ElementGroup>(place.item);
    if (content == ItemTransfer::OutlineItems) {
        moveItems(ItemTransfer::draggedItems(data), *group, place.childIndex);
        followProgramming();
        return true;
    }
    const Item configuration = ItemTransfer::configurationFrom(data);
    if (configuration) {
        group->doAddChildren({configuration}, place.childIndex.value_or(group->children().size()));
        select({configuration});
    }
    return configuration != nullptr;
}

bool GroupPageController::dropBlocks(const QMimeData &data, const Item &item,
                                     const std::optional<QPoint> &globalPosition)
{
    if (IncomingBlocks::fromDrag(data).isEmpty())
        return false;
    const Group group = as<ElementGroup>(item);
    select({group ? createPage(*group) : item});
    return host_.currentPane().acceptBlocks(data, globalPosition);
}

void GroupPageController::dropOnWindow(const QMimeData &data, const QPoint &globalPosition)
{
    host_.showProgramming();
    const Items selected = chosenItems();
    if (ItemTransfer::contentOf(data) == ItemTransfer::Blocks) {
        const Item page = firstOfKind(selected, ElementPage::classObject);
        dropBlocks(data, page ? page : parentForNewElement(), globalPosition);
    } else {
        const Item group = firstOfKind(selected, ElementGroup::classObject);
        acceptDrop(data, {group ? group : shownGroup()});
    }
}

// Export

QString GroupPageController::defaultExportFilename() const
{
    const Items items = chosenItems();
    return items.empty() ? CategoryController::defaultExportFilename() : items.front()->title();
}

QString GroupPageController::missingFromSelection() const
{
    const Items chosen = chosenItems();
    QStringList missing;
    const auto add = [&](const auto &modifiers) {
        for (const auto &modifier : modifiers)
            if (std::ranges::none_of(chosen, [&](const Item &it) { return modifier->hasAncestor(it.get()); }))
                missing << localized("\"%@\" on the page \"%@\"", modifier->name(),
                                     modifier->parent()->title());
    };
    for (const Item &item : chosen)
        if (const auto collection = as<ElementCollection>(item))
            for (const auto &block : collection->allDescendantsOfKind<ModifiedActionElement>())
                for (const auto requirement : {ModifierElement::RequiredOn, ModifierElement::RequiredOff})
                    add(block->requiredModifiers(requirement));
    missing.removeDuplicates();
    return missing.isEmpty() ? QString()
                             : localized("The selected items need Modifiers that aren't selected: %@.",
                                         shortened(missing.join(", "), 200));
}

QVariantMap GroupPageController::scratchpadDictionary(bool everything, const QString &userDescription) const
{
    return ExportFile::contentOf(everything ? shownGroup()->children() : chosenItems(), userDescription);
}
