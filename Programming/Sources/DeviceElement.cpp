#include "Programming/Sources/DeviceElement.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Machine.h"
#include "Programming/Page/PageController.h"
#include "Programming/Tree/ElementCollection.h"

using namespace Platform;

using Attributes = std::shared_ptr<HIDDeviceAttributes>;

/// Devices are found anew after a sleep or another user's turn. One that isn't back by then has gone.
constexpr double secondsToReturn = 5;

static bool isUserThere()
{
    const Session &session = Machine::current().session();
    return session.isActive() && !session.isAsleep();
}

const Setting DeviceElement::settings[] = {
    {.key = HIDDeviceAttributesKey,
     .property = {},
     .field = {&DeviceElement::storedAttributes, &DeviceElement::takeStoredAttributes},
     .reading = Reading::Dictionary},
    {.property = "Attributes",
     .field = {&DeviceElement::attributesProperty, &DeviceElement::changeDeviceAttributesTo},
     .touches = Face | Result},
    {.property = "Index", .field = {&DeviceElement::index}},
};

const ElementClass DeviceElement::classObject{"DeviceElement",
                                              ModifiedActionElement::classObject,
                                              makeElement<DeviceElement>,
                                              {.type = "Device",
                                               .name = "Controller",
                                               .icon = "GenericDevice",
                                               .colors = BlockColors::DeviceInput,
                                               .outputs = {{.type = ConnectionType::Binary, .y = 29}},
                                               .settings = settings}};

QVariantMap DeviceElement::defaultDictionaryWithSource(const ActivitySource &source)
{
    QVariantMap dictionary = defaultDictionary(classObject);
    if (const auto *hid = as<HIDActivitySource>(&source))
        dictionary.insert(HIDDeviceAttributesKey, hid->device()->attributes()->dictRepresentation(false));
    return dictionary;
}

// Evaluation

bool DeviceElement::updateOutputValue(bool actionsEnabled)
{
    if (hasNews_ && !isEvent())
        return false; // the Modifiers settle first that the device's keys held
    hasNews_ = false;
    const qint32 value = gatedValue(isAttached_).value_or(output().value());
    return value != output().value() && setOutput(value, actionsEnabled);
}

void DeviceElement::determineInitialValue()
{
    ModifiedActionElement::determineInitialValue();
    if (!isBuilt_)
        return;
    findActivitySource();
    hasNews_ = false;
    updateOutputValue(false);
}

bool DeviceElement::modifierChanged(ModifierElement &modifier)
{
    const bool changed = ModifiedActionElement::modifierChanged(modifier);
    if (changed && updateOnModifierChange() && !hasNews())
        requestOutputIfChanged();
    return changed;
}

void DeviceElement::requestOutputIfChanged()
{
    if (gatedValue(isAttached_).value_or(output().value()) != output().value())
        requestPageUpdates();
}

void DeviceElement::findActivitySource()
{
    const SourceController &sources = SourceController::sharedSourceController();
    const bool mayBeLate = isAttached_ && (return_.isValid() || !isUserThere());
    isAttached_ =
        deviceAttributes_ && (mayBeLate || sources.activitySourceForAttributes(*deviceAttributes_, false));
}

/// A block of the device's keys may have heard of it earlier, and its Modifier tells of that.
bool DeviceElement::hasNews()
{
    const bool wasAttached = isAttached_;
    findActivitySource();
    hasNews_ |= isAttached_ != wasAttached;
    return hasNews_;
}

/// Where the devices are at a start is no event. But the blocks behind see them come, however soon they are
/// known.
void DeviceElement::followDevice(bool isStart)
{
    if (!hasNews())
        return;
    if (!isStart)
        return void(requestPageUpdates());
    hasNews_ = false;
    requestSettling();
}

void DeviceElement::followSession()
{
    return_.startOnce(
        isUserThere() ? now() + secondsToReturn : distantFuture,
        [this] {
            followDevice(false);
            currentPageController()->updatePages();
        },
        WhileModal::Fire);
}

void DeviceElement::hierarchyDidChange()
{
    ModifiedActionElement::hierarchyDidChange();
    isBuilt_ = true;
    sourceObservations_.clear();
    if (!rootGroup()) {
        return_.invalidate();
        return;
    }
    followDevice(true);
    sourceObservations_.observe(SourceControllerDidAddSourceNotification,
                                [this](const Notification &notification) {
                                    if (notification.info[SourceControllerIsStartupSource].toBool())
                                        followDevice(true);
                                });
    // A layer may be on until the device that comes has told how its controls stand.
    for (const auto &name :
         {HIDActivitySourceDidAnswerNotification, SourceControllerDidRemoveSourceNotification})
        sourceObservations_.observe(name, [this](const Notification &notification) {
            const auto *source = as<HIDActivitySource>(notification.sender);
            if (source && deviceAttributes_ && isOfKindOf(*source->device(), *deviceAttributes_))
                followDevice(false);
        });
    for (const auto &name : {Session::activeChanged, Session::asleepChanged})
        sourceObservations_.observe(name, [this](const Notification &) { followSession(); });
}

void DeviceElement::tearDown()
{
    sourceObservations_.clear();
    return_.invalidate();
    ModifiedActionElement::tearDown();
}

// Settings

QVariant DeviceElement::storedAttributes() const
{
    return deviceAttributes_ ? deviceAttributes_->dictRepresentation(false) : QVariant();
}

bool DeviceElement::takeStoredAttributes(const QVariant &value)
{
    deviceAttributes_ = HIDDeviceAttributes::attributesWithDictionary(value);
    return true;
}

QVariant DeviceElement::attributesProperty() const
{
    return deviceAttributes_ ? QVariant::fromValue(deviceAttributes_) : nullMarker();
}

bool DeviceElement::changeDeviceAttributesTo(const QVariant &value)
{
    const auto attributes = value.value<Attributes>();
    if (std::exchange(deviceAttributes_, attributes) == attributes)
        return false;
    isAttached_ = false;
    findActivitySource();
    return true;
}

bool DeviceElement::doChange(const QString &property, const QVariant &value)
{
    if (property != "Index")
        return ModifiedActionElement::doChange(property, value);
    if (!deviceAttributes_)
        return false;
    HIDDeviceFields fields = deviceAttributes_->fields();
    fields.index = quint32(std::max(value.toInt(), 0));
    return doChange("Attributes", QVariant::fromValue(std::make_shared<HIDDeviceAttributes>(fields)));
}

/// Records of the same kind of device count as equal.
bool DeviceElement::commonPropertiesWithDictionary(QVariantMap &properties) const
{
    const QVariant shown = properties.take("Attributes");
    const bool changed = ModifiedActionElement::commonPropertiesWithDictionary(properties);
    if (!shown.isValid())
        return changed;
    const auto other = shown.value<Attributes>();
    if (other && deviceAttributes_ ? !other->isSameKindAs(*deviceAttributes_) : other != deviceAttributes_)
        return true;
    properties.insert("Attributes", shown);
    return changed;
}

void DeviceElement::addExportDependencies(ExportDependencies &dependencies) const
{
    if (const auto type = deviceType())
        dependencies.deviceTypes.push_back(type);
}

// What it shows

std::shared_ptr<DeviceType> DeviceElement::deviceType() const
{
    return deviceAttributes_
               ? KnownDevicesController::sharedController().deviceTypeForDevice(*deviceAttributes_)
               : nullptr;
}

void DeviceElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    const auto type = deviceType();
    builder.backgroundPrimaryValue = type                ? type->product()
                                     : deviceAttributes_ ? deviceAttributes_->product()
                                                         : QString();
}

QStringList DeviceElement::settingsLines() const
{
    static constexpr KnownText reports[] = {"Report: Any Controller", "Report: The First Controller",
                                            "Report: The Second Controller", "Report: The Third Controller",
                                            "Report: The Fourth Controller"};
    const auto type = deviceType();
    QStringList lines = ModifiedActionElement::settingsLines();
    lines << localized("Controller: %@", type ? type->product() : QString(""));
    if (const size_t number = index().toUInt(); number < std::size(reports))
        lines << localized(reports[number]);
    return lines;
}
