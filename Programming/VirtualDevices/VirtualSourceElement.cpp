#include "Programming/VirtualDevices/VirtualSourceElement.h"

#include "Output/Driver/VirtualDeviceRecords.h"
#include "Platform/Log.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Page/KeysUp.h"
#include "Programming/Sources/ControlElements.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"

#include <algorithm>
#include <cstdlib>

using namespace Platform;

const NotificationName VirtualSourceElement_VirtualSouceTypeChanged{
    "VirtualSourceElement_VirtualSouceTypeChanged"};

const Setting VirtualSourceElement::settings[] = {
    {.key = "VirtualSourceType",
     .field = &VirtualSourceElement::type_,
     .minimum = Limit{VirtualNone, "virtualSourceType >= VirtualSourceElement_VirtualNone"},
     .maximum = Limit{VirtualSourceDestination,
                      "virtualSourceType <= VirtualSourceElement_VirtualSourceDestination"},
     .touches = Points | Effect,
     .posts = &VirtualSourceElement_VirtualSouceTypeChanged},
};

const ElementClass VirtualSourceElement::classObject{"VirtualSourceElement",
                                                     SourceElement::classObject,
                                                     nullptr,
                                                     {.colors = BlockColors::VirtualInput,
                                                      .inputs = {integerPoint},
                                                      .outputs = {integerPoint},
                                                      .settings = settings}};

// Evaluation

bool VirtualSourceElement::updateOutputValue(bool actionsEnabled)
{
    // In a pass the wires may still carry a key that nobody hears any more.
    const auto *itsPage = static_cast<ElementPage *>(container());
    const bool onlyShows = itsPage && itsPage->showsKeys();
    const bool letsGo = !isEvent() && std::exchange(hasLetGo_, false) && !onlyShows && !hasOnlyShown_;
    const bool takesInput = connections().inputCount() && (isToTellLevel_ || letsGo || input().isFresh());
    if (takesInput) {
        hasOnlyShown_ = onlyShows;
        if (input().outputConnection())
            valueCutOff_.reset(); // another wire has taken the place
        const bool isHeldNoMore = letsGo && input().outputConnection() && hasSetControl();
        // Another key may push the stick by now.
        const bool isOthers = letsGo && !isHeldNoMore && !isToTellLevel_;
        isToTellLevel_ = false;
        const auto valueLeft = letsGo && isStick() && !followsWithoutEvent() ? valueLetGo() : std::nullopt;
        const qint32 before = std::exchange(value_, valueLeft.value_or(input().value()));
        if (isOthers && !actionsEnabled)
            reportedValue_ = value_;
        else if (value_ != noValue && (actionsEnabled || followsWithoutEvent() || isHeldNoMore))
            performAction();
        else if (valueCutOff_ || (value_ != before && isHeld()))
            letGo();
        input().useUp();
    }
    return SourceElement::updateOutputValue(actionsEnabled) || takesInput;
}

/// What is no event presses nothing and doesn't move the pointer. But a stick stands where its input says.
bool VirtualSourceElement::isStick() const
{
    const HIDElementAttributes *control = elementAttributes();
    return control && deviceAttributes() && connections().inputCount() && !isHeld() && !control->relative() &&
           (deviceAttributes()->isJoystick() || control->usagePage() != 1);
}

bool VirtualSourceElement::followsWithoutEvent() const
{
    return isStick() && input().outputConnection() && isEnabled() &&
           rootGroup() == RootGroup::defaultRootGroup() && container()->satisfiesTargetAppRequirements();
}

/// A device starts with its stick upright, wherever the page holds it. The level is told in a settling, after
/// the controls of a page that wakes have caught up.
void VirtualSourceElement::tellLevel()
{
    if (!followsWithoutEvent())
        return;
    isToTellLevel_ = true;
    page()->requestSettling(*this, 1, false);
}

void VirtualSourceElement::enable()
{
    SourceElement::enable();
    tellLevel();
}

void VirtualSourceElement::hierarchyDidChange()
{
    if (const InputConnection *input = connections().inputAtIndex(0);
        input && input->outputConnection() && !rootGroup())
        connectionsWillChange(); // undo may take away a page that is on
    SourceElement::hierarchyDidChange();
    deviceStarts_.clear();
    if (isHeld() || !rootGroup())
        return;
    deviceStarts_.observe(VirtualDevice_Started, [this](const Notification &started) {
        if (started.sender == virtualDevice().get())
            tellLevel();
    });
    tellLevel();
}

/// Whether the control stands where this block has put it.
bool VirtualSourceElement::hasSetControl()
{
    const auto device = virtualDevice();
    return device && deviceStart_ == device->startCount() &&
           device->wasSetBy(identifier(), *elementAttributes());
}

void VirtualSourceElement::performAction()
{
    const auto device = virtualDevice();
    if (device && std::exchange(deviceStart_, device->startCount()) != device->startCount())
        reportedValue_ = valueAtStart();
    if (value_ == reportedValue_ && (filterRepeatedEvents_ || (value_ == 0 && filterRepeatedZeroEvents_)))
        return;
    if (device && !device->admitsChangeOf(*elementAttributes(), identifier()))
        return;
    reportedValue_ = value_;
    if (!device)
        return;
    heldControl_ = identity()->elementAttributes();
    device->reportValue(value_, *heldControl_, holder());
}

/// What the block need not report first. An axis may rest anywhere.
qint32 VirtualSourceElement::valueAtStart() const
{
    return isHeld() || elementAttributes()->relative() ? 0 : noValue;
}

std::shared_ptr<VirtualDevice> VirtualSourceElement::virtualDevice()
{
    auto device = device_.lock();
    if (device && device->running())
        return device;
    device =
        deviceAttributes()
            ? VirtualDeviceController::sharedController().bestVirtualDeviceForAttributes(*deviceAttributes())
            : nullptr;
    device_ = device;
    return device;
}

/// Where the control goes when its page rests or its wire is cut. All that is ON counts as OFF then. Levers
/// leave the control where it is. So does a Toggle, which may stand for one, and what holds the control in
/// the middle: there it may be OFF that pushes.
std::optional<qint32> VirtualSourceElement::valueLetGo() const
{
    const auto withKeysUp = valueWithKeysUp(input());
    const qint64 value = withKeysUp.value_or(input().value());
    const auto blocks = page()->elements();
    const bool hasLever = std::ranges::any_of(blocks, [&](const auto &each) {
        return hasCondition(each.get(), true) &&
               (each->connections().inputCount() ? each->heldBy() == HeldBy::Nothing
                                                 : each->output().type() != ConnectionType::Binary);
    });
    if (hasLever || std::abs(2 * value - elementAttributes()->min() - elementAttributes()->max()) <= 1)
        return withKeysUp;
    return valueWith(input(), [](const ActionElement &block) {
        return block.output().type() == ConnectionType::Binary ? std::optional(0) : std::nullopt;
    });
}

/// A page that rests has let go already, unless that is yet to settle.
void VirtualSourceElement::connectionsWillChange()
{
    const bool mayPush = isStick() && (isEnabled() || hasLetGo_) && hasSetControl();
    valueCutOff_ = mayPush ? valueLetGo() : std::nullopt;
}

std::shared_ptr<ActivitySourceValue>
VirtualSourceElement::buildElementValue(const std::shared_ptr<HIDActivitySource> &source)
{
    return type_ & VirtualSource ? SourceElement::buildElementValue(source) : nullptr;
}

void VirtualSourceElement::letGo()
{
    if (!isHeld()) {
        const auto valueCutOff = std::exchange(valueCutOff_, std::nullopt);
        if (isStick() && input().outputConnection() && rootGroup()) {
            hasLetGo_ = true;
            requestSettling(Cause::Control);
        } else if (valueCutOff) {
            value_ = *valueCutOff;
            performAction();
        }
        return;
    }
    if (std::exchange(reportedValue_, 0) == 0)
        return;
    if (const auto device = device_.lock(); device && heldControl_)
        device->reportValue(0, *heldControl_, holder());
}

// Settings

void VirtualSourceElement::didChangeIdentity()
{
    letGo();
    reportedValue_ = 0;
    heldControl_.reset();
    device_.reset();
}

void VirtualSourceElement::settingChanged(const Setting &setting)
{
    SourceElement::settingChanged(setting);
    if (&setting == settings)
        rebind();
}

void VirtualSourceElement::buildConnections()
{
    if (type_ == VirtualNone)
        logLine("virtualSourceType value is VirtualSourceElement_VirtualNone");
    else
        typeOfPoints_ = type_;
    SourceElement::buildConnections();
}

std::span<const ConnectionRow> VirtualSourceElement::rowsFor(Type direction) const
{
    if (!((type_ == VirtualNone ? typeOfPoints_ : type_) & direction))
        return {};
    return direction == VirtualSource ? classOf().outputs() : classOf().inputs();
}

QStringList VirtualSourceElement::settingsLines() const
{
    static constexpr KnownText directions[] = {"Event Direction: Receive from the virtual device",
                                               "Event Direction: Send to the virtual device",
                                               "Event Direction: Both"};
    QStringList lines = SourceElement::settingsLines();
    if (type_ != VirtualNone)
        lines << localized(directions[type_ - 1]);
    return lines;
}

// Copies and exports

void VirtualSourceElement::addExportDependencies(ExportDependencies &dependencies) const
{
    SourceElement::addExportDependencies(dependencies);
    if (!deviceAttributes())
        return;
    if (auto device =
            VirtualDeviceController::sharedController().bestVirtualDeviceForAttributes(*deviceAttributes()))
        dependencies.virtualDevices.push_back(std::move(device));
}

void VirtualSourceElement::elementsChangedIdentifiers(const IdentifierMap &newIdentifiers)
{
    SourceElement::elementsChangedIdentifiers(newIdentifiers);
    if (!deviceAttributes())
        return;
    const auto found = newIdentifiers.find(identifierFromSerialNumber(deviceAttributes()->serialNumber()));
    if (found == newIdentifiers.end())
        return;
    HIDDeviceFields device = deviceAttributes()->fields();
    device.serialNumber = serialNumberFromIdentifier(*found);
    const HIDElementAttributes control(elementAttributes()->fields(),
                                       std::make_shared<HIDDeviceAttributes>(device));
    setProperty(
        QVariant::fromValue(std::make_shared<HIDElementIdentity>(control, identity()->elementTypeID())),
        "Identity");
}

// The three kinds

class VirtualButtonElement : public VirtualSourceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    VirtualButtonElement() { useIncorrectModifierValue_ = true; }

private:
    quint64 holder() const override { return quintptr(this); }
    qint32 outputFor(qint32 value) const override { return value != 0; }
};

const ElementClass VirtualButtonElement::classObject{"VirtualButtonElement",
                                                     VirtualSourceElement::classObject,
                                                     makeElement<VirtualButtonElement>,
                                                     {.type = "VirtualButton",
                                                      .name = "Virtual Button",
                                                      .icon = "GenericDevice",
                                                      .inputs = {binaryPoint},
                                                      .outputs = {binaryPoint}}};

class VirtualAxisElement : public VirtualSourceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool canSetFilterRepeatedEvents() const override
    {
        return elementAttributes() && elementAttributes()->relative();
    }
    bool canSetFilterRepeatedZeroEvents() const override { return canSetFilterRepeatedEvents(); }

private:
    bool isHeld() const override { return false; }
    bool showsChangeTo(qint32 value) override
    {
        return AxisElement::showsChange(elementAttributes(), lastFadeValue_, value);
    }

    qint32 lastFadeValue_ = 0;
};

const ElementClass VirtualAxisElement::classObject{
    "VirtualAxisElement",
    VirtualSourceElement::classObject,
    makeElement<VirtualAxisElement>,
    {.type = "VirtualAxis", .name = "Virtual Axis", .icon = "GenericDevice"}};

class VirtualHatswitchElement : public VirtualSourceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

private:
    bool isHat() const override { return true; }
};

const ElementClass VirtualHatswitchElement::classObject{
    "VirtualHatswitchElement",
    VirtualSourceElement::classObject,
    makeElement<VirtualHatswitchElement>,
    {.type = "VirtualHatswitch", .name = "Virtual Hatswitch", .icon = "GenericDevice"}};
