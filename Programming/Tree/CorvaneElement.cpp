#include "Programming/Tree/CorvaneElement.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/CorvaneUndoManager.h"
#include "Basics/ElementIdentifier.h"
#include "Basics/Localizers.h"
#include "Basics/ProgramRole.h"
#include "Basics/TypedNumber.h"
#include "Platform/Log.h"
#include "Programming/Tree/ElementCollection.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/Tree/RootGroup.h"

#include <QLocale>

#include <algorithm>
#include <cmath>

using namespace Platform;

const NotificationName CorvaneElementStateChanged{"CorvaneElementStateChanged"};
const NotificationName CorvaneElementEnabledStateChanged{"CorvaneElementEnabledStateChanged"};
const NotificationName CorvaneElementWillBeRemoveFromParent{"CorvaneElementWillBeRemoveFromParent"};

ElementClass::ElementClass(const char *className, const HolderClass &baseClass,
                           std::shared_ptr<Object> (*maker)(), ElementDescription description)
    : HolderClass(className, &baseClass, maker, description.settings, description.changed),
      type(description.type),
      icon(description.icon),
      inputChanged(description.inputChanged),
      newElement(description.newElement),
      description_(std::move(description))
{
}

static bool isStated(BlockColors colors) { return colors != BlockColors::None; }
static bool isStated(const std::vector<ConnectionRow> &rows) { return !rows.empty(); }

template <class T>
const T &ElementClass::stated(T ElementDescription::*member) const
{
    if (isStated(description_.*member) || this == &CorvaneElement::classObject)
        return description_.*member;
    return static_cast<const ElementClass *>(parent)->stated(member);
}

BlockColors ElementClass::colors() const { return stated(&ElementDescription::colors); }
std::span<const ConnectionRow> ElementClass::inputs() const { return stated(&ElementDescription::inputs); }
std::span<const ConnectionRow> ElementClass::outputs() const { return stated(&ElementDescription::outputs); }

const Setting CorvaneElement::settings[] = {
    {.key = "Identifier",
     .property = {},
     .field = {&CorvaneElement::storedIdentifier, &CorvaneElement::takeStoredIdentifier},
     .reading = Reading::Identifier},
    {.key = "Enabled",
     .property = {},
     .field = {&CorvaneElement::storedEnabled, &CorvaneElement::takeStoredEnabled},
     .reading = Reading::Int},
    {.key = "Type", .property = {}, .field = {&CorvaneElement::storedType}},
    {.property = "Enabled",
     .field = {&CorvaneElement::enabledStateProperty, &CorvaneElement::changeEnabledStateTo},
     .ownStep = true},
    {.property = "CorvaneElementProperty_UserVisibleType",
     .field = {&CorvaneElement::userVisibleTypeProperty}},
};

const ElementClass CorvaneElement::classObject{
    "CorvaneElement", PropertyHolder::classObject, nullptr, {.settings = settings}};

CorvaneElement::CorvaneElement() : identifier_(::generateIdentifier()) {}

QString CorvaneElement::description() const
{
    return formatted("%@ CorvaneElement:{ i:%llu e:%ld }", PropertyHolder::description(), identifier_,
                     int(enabledState_));
}

std::optional<qint32> CorvaneElement::elementValueFromString(const QString &text)
{
    const auto value = typedNumber(text);
    return value ? std::optional(qint32(std::clamp(std::round(*value), -65535.0, 65535.0))) : std::nullopt;
}

QString CorvaneElement::stringFromElementValue(qint32 value) { return QLocale().toString(value); }

void CorvaneElement::generateIdentifier(bool inFuture) { identifier_ = ::generateIdentifier(inFuture); }

// The enabled state

void CorvaneElement::enable()
{
    const auto container = parent();
    enabledState_ = !container || container->isEnabled() ? EnabledState::Active : EnabledState::Inactive;
}

void CorvaneElement::disable() { enabledState_ = EnabledState::Disabled; }

void CorvaneElement::containerWasEnabled()
{
    if (enabledState_ == EnabledState::Inactive)
        enable();
}

void CorvaneElement::containerWasDisabled()
{
    if (enabledState_ == EnabledState::Active)
        enabledState_ = EnabledState::Inactive;
}

bool CorvaneElement::changeEnabledStateTo(const QVariant &value)
{
    const int state = intValue(value).value_or(0);
    if (state == int(enabledState_))
        return false;
    usersChoice_.reset();
    switch (EnabledState(state)) {
    case EnabledState::Unknown:
        logLine("attempted to restore EnabledState_Unknown state");
        break;
    case EnabledState::Disabled:
        disable();
        break;
    case EnabledState::Inactive:
        enable();
        containerWasDisabled();
        break;
    case EnabledState::Active:
        enable();
        break;
    }
    post(CorvaneElementEnabledStateChanged, this);
    return true;
}

void CorvaneElement::switchTo(bool enabled)
{
    const bool chosen = storedEnabled().toBool();
    setProperties({{"Enabled", int(enabled ? EnabledState::Active : EnabledState::Disabled)}});
    usersChoice_ = chosen;
}

// Its place in the tree

bool CorvaneElement::changeParentTo(const std::shared_ptr<ElementCollection> &newParent)
{
    const auto oldParent = parent();
    if (newParent == oldParent)
        return false;
    if (oldParent)
        willBeAddedToParent(newParent.get());
    parent_ = newParent;
    container_ = newParent.get();
    if (newParent)
        wasAddedToParent();
    return true;
}

void CorvaneElement::willBeAddedToParent(ElementCollection *newParent)
{
    if (!newParent)
        post(CorvaneElementWillBeRemoveFromParent, this);
}

void CorvaneElement::wasAddedToParent()
{
    const auto container = parent();
    if (container && container->isEnabled())
        containerWasEnabled();
    else
        containerWasDisabled();
}

bool CorvaneElement::hasAncestor(const CorvaneElement *element) const
{
    for (auto ancestor = parent(); ancestor; ancestor = ancestor->parent())
        if (ancestor.get() == element)
            return true;
    return false;
}

std::vector<std::shared_ptr<ElementCollection>> CorvaneElement::ancestorArray() const
{
    std::vector<std::shared_ptr<ElementCollection>> ancestors;
    for (auto ancestor = parent(); ancestor; ancestor = ancestor->parent())
        ancestors.push_back(ancestor);
    std::reverse(ancestors.begin(), ancestors.end());
    return ancestors;
}

void CorvaneElement::hierarchyWillChange()
{
    if (ElementController *controller = currentElementController())
        controller->unregisterElement(*this);
}

void CorvaneElement::hierarchyDidChange()
{
    if (ElementController *controller = currentElementController())
        controller->registerElement(*this);
}

ElementController *CorvaneElement::currentElementController() const
{
    return container() ? container()->currentElementController() : nullptr;
}

PageController *CorvaneElement::currentPageController() const
{
    return container() ? container()->currentPageController() : nullptr;
}

ConnectionController *CorvaneElement::connectionController() const
{
    return container() ? container()->connectionController() : nullptr;
}

Workspace *CorvaneElement::currentWorkspace() const
{
    return container() ? container()->currentWorkspace() : nullptr;
}

std::shared_ptr<RootGroup> CorvaneElement::rootGroup() const
{
    return container() ? container()->rootGroup() : nullptr;
}

std::vector<std::shared_ptr<ModifierElement>> CorvaneElement::availableModifiers() const
{
    return container() ? container()->availableModifiers() : std::vector<std::shared_ptr<ModifierElement>>();
}

// Texts

QString CorvaneElement::toolTip() const
{
    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    QStringList parts;
    if (prefs.toolTipElementType)
        parts << typeToolTip();
    if (prefs.toolTipElementSettings)
        parts << settingsToolTip();
    if (prefs.toolTipElementNote)
        parts << noteToolTip();
    parts.removeAll(QString());
    return parts.join("\n\n");
}

QString CorvaneElement::localizedEnabledState() const
{
    if (!RootGroup::defaultRootGroup()->isEnabled())
        return localized("Disabled - Master Enable is OFF");
    switch (enabledState_) {
    case EnabledState::Inactive:
        // Its group may only wait for an application, or have another item's turn.
        for (auto group = parent(); group; group = group->parent())
            if (group->enabledState() == EnabledState::Disabled)
                return localized("Disabled - In a Disabled Group");
        return localized("Enabled - Not Active Now");
    case EnabledState::Disabled:
        return localized("Disabled");
    default:
        return localized("Enabled");
    }
}

// Settings

bool CorvaneElement::readsKey(const QString &key) const
{
    // The two only say what to make, and come with every block from the palette.
    return key == "Class" || key == "UserVisibleType" || PropertyHolder::readsKey(key);
}

bool CorvaneElement::setProperties(const QVariantMap &properties)
{
    const bool changed = PropertyHolder::setProperties(properties);
    if (changed)
        post(CorvaneElementStateChanged, this);
    return changed;
}

/// Undo brings back the state that a block had chosen, but not as the user's own choice.
void CorvaneElement::restoreUsersChoice(std::optional<bool> choice)
{
    CorvaneUndoManager::currentUndoManager()->registerUndo(
        shared_from_this(), "usersChoice", [this, former = usersChoice_] { restoreUsersChoice(former); });
    usersChoice_ = choice;
}

bool CorvaneElement::restoreProperties(const QVariantMap &properties)
{
    if (usersChoice_ && programRole() == ProgramRole::Editor && properties.contains("Enabled"))
        restoreUsersChoice({});
    const bool changed = PropertyHolder::restoreProperties(properties);
    // Whether an enabled element runs is up to its container. Snapshots and the user's switch don't know.
    const bool wasEnabled =
        changed && properties.contains("Enabled") && enabledState_ != EnabledState::Disabled;
    if (const auto container = parent(); wasEnabled && container && container->isEnabled())
        container->decideActivityOf(*this);
    return changed;
}

QVariant CorvaneElement::storedIdentifier() const { return vxwStringWithElementIdentifier(identifier_); }

bool CorvaneElement::takeStoredIdentifier(const QVariant &value)
{
    identifier_ = value.toULongLong();
    return true;
}

QVariant CorvaneElement::storedEnabled() const
{
    return int(usersChoice_.value_or(enabledState_ != EnabledState::Disabled));
}

bool CorvaneElement::takeStoredEnabled(const QVariant &value)
{
    enabledState_ = value.toInt() ? EnabledState::Active : EnabledState::Disabled;
    return true;
}
