#include "Programming/Output/PropertyElement.h"

#include "Basics/ElementIdentifier.h"
#include "Platform/Machine.h"
#include "Programming/Output/ApplicationElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Page/KeysUp.h"
#include "Programming/Sources/DeviceElement.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/Tree/RootGroup.h"

#include <QScopedValueRollback>

using namespace Platform;

const NotificationName PropertyElementActionChanged{"PropertyElementActionChanged"};

constexpr const char *actionWords[] = {"None", "Enable", "Disable", "Toggle"};

PropertyElement::Action PropertyElement::action(bool isOn) const
{
    for (const Action each : {Enable, Disable, Toggle})
        if (!(isOn ? onWord_ : offWord_).compare(QLatin1String(actionWords[each]), Qt::CaseInsensitive))
            return each;
    return NoAction;
}

template <bool isOn>
bool PropertyElement::changeActionTo(const QVariant &value)
{
    if (value.toInt() == action(isOn))
        return false;
    (isOn ? onWord_ : offWord_) = actionWords[value.toInt()];
    return true;
}

const Setting PropertyElement::settings[] = {
    {.key = "True Action", .property = {}, .field = &PropertyElement::onWord_},
    {.key = "False Action", .property = {}, .field = &PropertyElement::offWord_},
    {.property = "True Action",
     .field = {&PropertyElement::actionProperty<true>, &PropertyElement::changeActionTo<true>},
     .minimum = Limit{NoAction},
     .maximum = Limit{Toggle},
     .touches = Face},
    {.property = "False Action",
     .field = {&PropertyElement::actionProperty<false>, &PropertyElement::changeActionTo<false>},
     .minimum = Limit{NoAction},
     .maximum = Limit{Toggle},
     .touches = Face},
    {.key = "Target",
     .property = {},
     .field = {&PropertyElement::storedTarget, &PropertyElement::takeTarget},
     .reading = Reading::Identifier},
    {.property = "Target", .field = &PropertyElement::target_, .touches = Face | Effect},
    {.key = "LastTargetName",
     .field = {&PropertyElement::targetName, &PropertyElement::changeLastNameTo},
     .reading = Reading::String,
     .touches = Face},
    {.property = "HasMissingTarget", .field = {&PropertyElement::hasMissingTarget}},
};

const ElementClass PropertyElement::classObject{"PropertyElement",
                                                ActionElement::classObject,
                                                makeElement<PropertyElement>,
                                                {.type = "Property",
                                                 .name = "Properties",
                                                 .icon = "ElementIcon/Property",
                                                 .colors = BlockColors::Property,
                                                 .inputs = {binaryPoint},
                                                 .outputs = {binaryPoint},
                                                 .settings = settings,
                                                 .changed = &PropertyElementActionChanged,
                                                 .newElement = {{"True Action", actionWords[Toggle]}}}};

PropertyElement::PropertyElement()
{
    for (const NotificationName *name : {&ElementControllerDidRegisterElementNotification,
                                         &ElementControllerDidUnregisterElementNotification})
        observations_.observe(*name, [this](const Notification &notification) {
            itemChanged(notification.info.value(ElementControllerElementKey)
                            .value<std::shared_ptr<CorvaneElement>>()
                            .get());
        });
    observations_.observe(ElementCollectionTitleChanged, [this](const Notification &notification) {
        itemChanged(as<CorvaneElement>(notification.sender));
    });
}

QVariantMap PropertyElement::defaultDictionaryWithCollection(const CorvaneElement &collection)
{
    QVariantMap dictionary = defaultDictionary(classObject);
    dictionary.insert({{"Target", vxwStringWithElementIdentifier(collection.identifier())},
                       {"LastTargetName", collection.title()}});
    return dictionary;
}

/// A page that has switched itself off still ends its sweep. What its blocks press or start in that must not
/// go on, since no OFF will reach them.
static void letPageComeToRest(const std::weak_ptr<ElementPage> &switchedOff)
{
    Machine::current().mainLoop().callAfterTurn([switchedOff] {
        if (const auto page = switchedOff.lock(); page && !page->isEnabled())
            page->disableChildren();
    });
}

void PropertyElement::performAction()
{
    const bool isOn = output().value();
    toFollow_ = Nothing;
    followed_.reset();
    if (std::exchange(hasLetGo_, false) && !isOn)
        return;
    const bool wasAwake = page()->isEnabled();
    const auto held = std::exchange(held_, {}).lock();
    const auto target = isOn ? targetCollection() : targetToEnd(held);
    {
        const QScopedValueRollback switching(Pass::current.switching,
                                             static_cast<const ActionElement *>(this));
        perform(action(isOn), target.get());
    }
    isOffByKey_ =
        !isOn && action(true) != NoAction && action(false) != NoAction && inputsHeldBy() == HeldBy::Control;
    if (wasAwake && !page()->isEnabled()) {
        letPageComeToRest(page());
    } else if (isOn && action(false) != NoAction) {
        held_ = target;
        isHeldByControl_ = isHeldNow();
    }
}

void PropertyElement::perform(Action wanted, CorvaneElement *target)
{
    if (wanted == NoAction || !target)
        return;
    const bool isOff = target->enabledState() == EnabledState::Disabled;
    if (wanted == (isOff ? Disable : Enable))
        return;
    // Who deletes a layer also switches it back.
    if (wanted == Toggle && !target->rootGroup() && isOff != target->dictRepresentation()["Enabled"].toBool())
        return;
    target->switchTo(isOff);
    // Whether an enabled item runs is up to its container.
    if (const auto container = target->parent(); isOff && container && container->isEnabled())
        container->decideActivityOf(*target);
}

// What is held

bool PropertyElement::updateOutputValue(bool actionsEnabled)
{
    const bool changed = ActionElement::updateOutputValue(actionsEnabled);
    // The key of a device that is away may still be down, and holds it again when that is back.
    if (changed && actionsEnabled) {
        hasLetGo_ = !output().value() && action(false) != NoAction && inputsHeldBy() == HeldBy::Unheard;
        isHeldByControl_ |= hasLetGo_;
    } else if (isHeldByControl_ && isEvent() && output().value() == 1) {
        isHeldByControl_ = isHeldNow(); // behind a NOT the key may have come up
    }
    if (isOffByKey_ && isEnabled() && output().value() == 0)
        isOffByKey_ = inputsHeldBy() >= HeldBy::Unheard;
    if (changed)
        noteChange(actionsEnabled);
    actAfterTurn();
    return changed;
}

/// Whether the block is ON because of a control.
bool PropertyElement::isHeldNow() const
{
    bool isHeldByLever = false;
    const auto withKeysUp = valueWith(input(), [&](const ActionElement &block) {
        const auto value = block.outputWithKeyUp();
        isHeldByLever |= !value && !block.connections().inputCount() && block.heldBy() >= HeldBy::Control;
        return value;
    });
    return isHeldByLever || withKeysUp == 0;
}

void PropertyElement::letGo()
{
    if (!held_.expired() && wasPageSwitchedOff())
        // Who deletes the page also switches it off, and then what it holds must not stay.
        return Pass::current.whenSettled([self = weak_from_this()] {
            const auto block = std::static_pointer_cast<PropertyElement>(self.lock());
            if (block && block->wasPageSwitchedOff())
                block->held_.reset();
        });
    // What no control holds stays on until the block goes OFF, and behind a Toggle even then.
    const bool staysOn = !isHeldByControl_ && output().value() == 1;
    const auto held = staysOn ? nullptr : std::exchange(held_, {}).lock();
    if (!held || (!isHeldByControl_ && inputsHeldBy() == HeldBy::Nothing))
        return;
    hasLetGo_ = true;
    perform(action(false), (isHeldByControl_ ? held : targetToEnd(held)).get());
    isOffByKey_ = output().value() == 0 && inputsHeldBy() == HeldBy::Control;
    toFollow_ = output().value() == 1 ? Edit : Nothing;
    actAfterTurn(); // another control may hold it, or none has to
}

/// Who switches a page off, perhaps by a key of that very page, wants what its keys have switched to stay.
bool PropertyElement::wasPageSwitchedOff() const
{
    // The root is also off while the computer sleeps.
    for (auto each = parent(); each && each->parent(); each = each->parent())
        if (each->enabledState() == EnabledState::Disabled)
            return true;
    return false;
}

/// Only then has all settled.
void PropertyElement::actAfterTurn()
{
    if (!isOffByKey_ && toFollow_ != Start && !((toFollow_ || hasLetGo_) && isEnabled()))
        return;
    Machine::current().mainLoop().callAfterTurn([self = weak_from_this()] {
        const auto block = std::static_pointer_cast<PropertyElement>(self.lock());
        if (!block || !block->rootGroup())
            return;
        if (block->output().value() == 1 && block->isToHoldAgain())
            block->performAction();
        else if (block->isToActByItself())
            block->follow();
        else if (block->toFollow_ == Start)
            block->toFollow_ = Nothing; // its page rests
    });
}

bool PropertyElement::isToHoldAgain() const
{
    return isOffByKey_ ||
           (hasLetGo_ && isEnabled() && (!isHeldByControl_ || inputsHeldBy() == HeldBy::Control));
}

void PropertyElement::containerWasEnabled()
{
    ActionElement::containerWasEnabled();
    actAfterTurn();
}

void PropertyElement::containerWasDisabled()
{
    // The key came up before the page rests. If it is down when that wakes, somebody has pressed it anew.
    if (isHeldByControl_ && isEnabled() && output().value() != 1 && inputsHeldBy() != HeldBy::Unheard &&
        std::exchange(hasLetGo_, false))
        forgiveMissedOff();
    isStarting_ = false;
    toFollow_ = Nothing;
    isOffByKey_ &= !wasPageSwitchedOff();
    ActionElement::containerWasDisabled();
}

void PropertyElement::hierarchyDidChange()
{
    ActionElement::hierarchyDidChange();
    const auto root = rootGroup();
    isStarting_ |= root == RootGroup::defaultRootGroup() && !root->isEnabled();
    if (root)
        actAfterTurn(); // undo has brought it back
    else if (!followed_.expired())
        Pass::current.whenSettled([self = weak_from_this()] {
            const auto block = std::static_pointer_cast<PropertyElement>(self.lock());
            if (block && !block->rootGroup()) // it was not only moved
                block->takeBack();
        });
}

// What no key brings

/// Whether the actions switch something on and off, or off and on.
bool PropertyElement::isSwitch() const
{
    return (action(true) == Enable && action(false) == Disable) ||
           (action(true) == Disable && action(false) == Enable);
}

/// What comes while the page rests is missed. There it would go on for other applications, too.
void PropertyElement::noteChange(bool hasActed)
{
    isStarting_ &= !isEvent() && !isEdit();
    const bool isOn = output().value() == 1;
    const auto itsPage = page();
    toFollow_ = Nothing;
    if (hasActed || !itsPage || itsPage->isShowingPress())
        return;
    if (isStarting_)
        toFollow_ = Start;
    else if (isOn && isEdit() && (isEnabled() || !RootGroup::defaultRootGroup()->isEnabled()))
        toFollow_ = Edit;
    if (!isOn)
        takeBack();
}

/// Nobody wants to have something toggled then, nor a page switched off that does something once.
bool PropertyElement::isToActByItself() const
{
    const auto target = toFollow_ && isEnabled() ? targetCollection() : nullptr;
    const auto *collection = as<ElementCollection>(target.get());
    return target && inputsHeldBy() < HeldBy::Unheard && action(output().value()) != Toggle &&
           !(collection && collection->hasChild(this, true)) &&
           (toFollow_ == Start || (isSwitch() && isOnForWhatIsThere()));
}

/// Whether the block would be OFF without the applications and devices that are there.
bool PropertyElement::isOnForWhatIsThere() const
{
    return valueWith(input(), [](const ActionElement &block) {
               const bool isThere = as<ApplicationElement>(&block) || as<DeviceElement>(&block);
               return isThere && block.output().value() ? std::optional(0) : std::nullopt;
           }) == 0;
}

void PropertyElement::follow()
{
    const bool isEdit = toFollow_ == Edit;
    performAction();
    if (isEdit)
        followed_ = targetCollection();
}

/// Leaves the item as its user has it, unless another block has switched it, too.
void PropertyElement::takeBack()
{
    const auto item = std::exchange(followed_, {}).lock();
    const bool isOff = item && item->enabledState() == EnabledState::Disabled;
    if (!item || isOff != item->dictRepresentation()["Enabled"].toBool())
        return;
    for (const auto &other : RootGroup::defaultRootGroup()->allDescendantsOfKind<PropertyElement>())
        if (other.get() != this && other->output().value() == 1 && other->targetCollection() == item &&
            other->isSwitch() && other->action(true) == (isOff ? Disable : Enable)) {
            other->followed_ = item;
            return;
        }
    perform(isOff ? Enable : Disable, item.get());
    toFollow_ = output().value() == 1 ? Edit : Nothing; // again when undo brings the block back
}

void PropertyElement::settingChanged(const Setting &setting)
{
    const auto target = held_.lock();
    ActionElement::settingChanged(setting);
    if (!setting.touches || !isEnabled() || inputsHeldBy() >= HeldBy::Unheard)
        return;
    const bool isOther = setting.touches & Effect || setting.property == "True Action";
    if (setting.touches & Effect && isOnForWhatIsThere())
        followed_ = target;
    if (isOther)
        takeBack();
    toFollow_ = output().value() == 1 && (isOther || !target) ? Edit : Nothing;
    actAfterTurn();
}

// The target

std::shared_ptr<CorvaneElement> PropertyElement::targetCollection() const
{
    const ElementController *controller = currentElementController();
    const auto target = controller ? controller->elementForIdentifier(target_, true) : nullptr;
    return as<ActionElement>(target) ? nullptr : target;
}

/// It may have been deleted, and undo brings it back.
std::shared_ptr<CorvaneElement>
PropertyElement::targetToEnd(const std::shared_ptr<CorvaneElement> &held) const
{
    const auto target = targetCollection();
    return target ? target : held;
}

void PropertyElement::itemChanged(const CorvaneElement *item)
{
    if (!item || !target_ || item->identifier() != target_)
        return;
    lastName_ = item->title();
    redraw();
    post(PropertyElementActionChanged, this);
}

void PropertyElement::elementsChangedIdentifiers(const IdentifierMap &newIdentifiers)
{
    target_ = newIdentifiers.value(target_, target_);
}

QVariant PropertyElement::storedTarget() const { return vxwStringWithElementIdentifier(target_); }

bool PropertyElement::takeTarget(const QVariant &identifier)
{
    target_ = identifier.toULongLong();
    return true;
}

QVariant PropertyElement::targetName() const
{
    const auto target = targetCollection();
    return target ? target->title() : lastName_;
}

bool PropertyElement::changeLastNameTo(const QVariant &name)
{
    const QVariant before = targetName();
    lastName_ = name.toString();
    return targetName() != before;
}

// What it shows

void PropertyElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    static constexpr KnownText actions[] = {"None", "Enable", "Disable", "Toggle"};
    builder.backgroundPrimaryValue = target_ ? targetName().toString() : elementUserVisibleType();
    if (hasMissingTarget().toBool())
        builder.backgroundPrimaryValue += localized(" (Missing)");
    builder.backgroundTertiaryValue = localized(actions[action(true)]);
    if (action(false) != NoAction)
        builder.backgroundTertiaryValue += " / " + localized(actions[action(false)]);
}

QStringList PropertyElement::settingsLines() const
{
    static constexpr KnownText actions[] = {"%@ Action: None", "%@ Action: Enable Item",
                                            "%@ Action: Disable Item", "%@ Action: Toggle Enabled Setting"};
    return ActionElement::settingsLines() << localized(actions[action(true)], localized("ON"))
                                          << localized(actions[action(false)], localized("OFF"));
}
