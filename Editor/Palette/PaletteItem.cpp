#include "Editor/Palette/PaletteItem.h"

#include "Basics/CorvaneResources.h"
#include "Devices/Controls/AttributesAdditions.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/USBDeviceCoordinator.h"
#include "Editor/Pictures/BlockImages.h"
#include "Editor/Pictures/PagePictures.h"
#include "Editor/Transfer/BlockDrag.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"
#include "Peribus/Peribus.h"
#include "Programming/Configurations/ControllerPage.h"
#include "Programming/Sources/ButtonGroupElement.h"
#include "Programming/Sources/DeviceElement.h"
#include "Programming/Sources/FeatureElements.h"

#include <QPainter>

using namespace Platform;
using Source = std::shared_ptr<HIDActivitySource>;

namespace
{

constexpr BlockCatalogue::Values onOff{ConnectionType::Binary, {{0, 1}}};

/// Rows of the palette's texts that describe what a device offers.
enum Description {
    OfAxis = 22,
    OfButton = 48,
    OfButtonGroup = 50,
    OfConfiguration = 56,
    OfController = 74,
    OfHatswitch = 86,
    OfLED = 128,
    OfBacklights = 260,
};

QString text(Description row) { return PaletteLocalizer::stringWithIndex(row); }

bool isOpen(const HIDActivitySource &source) { return source.device()->availability() == VXHIDDevice::Open; }

bool isSilent(const HIDActivitySource &source)
{
    return source.device()->padInterface() == PadInterface::SilentKeys;
}

// The items of a device

void describeControl(PaletteItem &item)
{
    const ElementType &type = *item.elementType;
    const BlockCatalogue::Values ofControl{ConnectionType::Integer,
                                           {{qint32(type.min()), qint32(type.max())}}};
    const QLatin1StringView name(item.elementClass->name);
    item.values = onOff;
    if (name.endsWith(u"ButtonElement")) {
        item.longDescription = text(OfButton);
    } else if (name.endsWith(u"AxisElement")) {
        item.longDescription = text(OfAxis);
        item.values = ofControl;
    } else if (name.endsWith(u"HatswitchElement")) {
        item.longDescription = text(OfHatswitch);
        item.values = {ConnectionType::Integer, {{0, 8}}};
    } else if (item.elementClass->isKindOf(LEDElement::classObject)) {
        item.longDescription = text(OfLED);
        item.iconName = item.elementClass->icon;
    } else if (item.elementClass->isKindOf(NumberFeatureElement::classObject)) {
        item.values = ofControl;
    } else if (const auto block = ActionElement::actionElementWithDictionary(item.dictionary())) {
        // Only the block knows which kind of feature it has.
        if (qstrcmp(block->classOf().name, "BooleanFeatureElement_Xkeys_Backlights") == 0)
            item.longDescription = text(OfBacklights);
    }
}

std::vector<PaletteItem> controlItems(const Source &source)
{
    const auto deviceType = KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
    if (!deviceType)
        return {};
    std::vector<PaletteItem> items;
    for (const auto &type : deviceType->listedElementTypes())
        if (auto item = itemOfControl(source, type))
            items.push_back(std::move(*item));
    return items;
}

std::vector<PaletteItem> deviceItems(const Source &source, qint64 buttonCount)
{
    const DeviceCoordinator &coordinator = *source->coordinator();
    const bool isConfigurable =
        coordinator.userClientInterface() && coordinator.hasConfigurableDriverProperties() && isOpen(*source);
    return {{&DeviceElement::classObject, text(OfController), onOff, nullptr, localized("Controller"), false,
             source},
            {&ButtonGroupElement::classObject, text(OfButtonGroup), onOff, nullptr, localized("Button Group"),
             buttonCount < 2 || !isOpen(*source), source},
            {&ControllerPage::classObject,
             text(OfConfiguration),
             {},
             "GroupPage/Configuration",
             localized("Driver Configuration"),
             !isConfigurable,
             source}};
}

// Warnings

/// The editor could not be used while its own programming holds these down.
QString warningForVirtualButton(const HIDDevice &device, const ElementType &type)
{
    enum Row { ForMouseButton = 257, ForBarrelSwitch = 258, ForTipSwitch = 259 };
    constexpr quint32 digitizers = 0x0D, tipSwitch = 0x42, barrelSwitch = 0x44, buttons = 0x09;
    const bool isTablet = device.usagePage() == digitizers && device.usage() == 1;
    const bool isMouse = device.usagePage() == 1 && device.usage() == 2;
    if (isTablet && type.usagePage() == digitizers &&
        (type.usage() == tipSwitch || type.usage() == barrelSwitch))
        return PaletteLocalizer::stringWithIndex(type.usage() == tipSwitch ? ForTipSwitch : ForBarrelSwitch);
    if (isMouse && type.usagePage() == buttons && type.usage() <= 3)
        return formatted(PaletteLocalizer::stringWithIndex(ForMouseButton), type.usage(), type.usage());
    return {};
}

QString warningForConfiguration(const HIDActivitySource &source)
{
    const HIDDevice &device = *source.device();
    if (USBDeviceCoordinator::serves(device))
        return localized(
            "The %@ does not require a Driver Configuration.  Use building blocks to configure its controls.",
            source.name());
    return localized("Driver Configurations are not used for a %@.",
                     Peribus::nameOfUsagePage(device.usagePage(), device.usage()));
}

/// Like its row in the outline.
QPixmap configurationPicture(const PaletteItem &item, qreal scale)
{
    const QRect frame(0, 0, BlockImages::width, 21);
    return QPixmap::fromImage(Drawing::picture(frame.size(), scale, [&](QPainter &painter) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Look::text(45));
        painter.setBrush(Look::color("Workspace/BackgroundColor"));
        painter.drawRoundedRect(QRectF(frame).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
        painter.drawPixmap(4, 0, Look::tintedIcon(item.iconName, Look::text(85), 20, scale));
        const QRect line = frame.adjusted(26, 0, -4, 0);
        const QString title = localized("%@ Configuration", item.source->name());
        painter.setFont(Drawing::font(11));
        painter.setPen(Look::text(100));
        painter.drawText(line, Qt::AlignVCenter,
                         painter.fontMetrics().elidedText(title, Qt::ElideRight, line.width()));
    }));
}

} // namespace

QString PaletteItem::title() const { return elementType ? elementType->name() : fixedTitle; }

bool PaletteItem::isBlock() const { return elementClass != &ControllerPage::classObject; }

bool PaletteItem::showsActivity() const { return elementType && elementClass->inputs().empty(); }

qint64 PaletteItem::outputChangeThreshold() const
{
    if (!values.range || (elementType && elementType->relative()))
        return 1;
    const qint64 range = std::abs(qint64(values.range->second) - values.range->first);
    return range <= 10 ? 1 : range / 5;
}

QString PaletteItem::valuesLine() const
{
    const QString label = localized("Values") + ": ";
    if (values.type != ConnectionType::Integer)
        return label + (values.type ? localized("ON — OFF") : localized("N/A"));
    return label + (values.range ? QString::asprintf("%+d — %+d", values.range->first, values.range->second)
                                 : QString("-# — +#"));
}

QString PaletteItem::warning() const
{
    if (!isDragDisabled)
        return qstrcmp(elementClass->name, "VirtualButtonElement") == 0
                   ? warningForVirtualButton(*source->device(), *elementType)
                   : QString();
    if (!isBlock())
        return warningForConfiguration(*source);
    if (!isOpen(*source)) {
        const QString problem = source->device()->problem();
        return !problem.isEmpty()
                   ? problem
                   : localized("This building block is unavailable because Gantrix cannot make a connection "
                               "to the %@.  It is likely being controlled by other software.",
                               source->name());
    }
    if (isSilent(*source))
        return localized("The %@ doesn't tell which of its keys are pressed.  It is in a mode without key "
                         "reports, or a model that Gantrix doesn't know.",
                         source->name());
    return localized(
        "The Button Group building block is unavailable because the %@ does not have multiple buttons.",
        source->name());
}

QPixmap PaletteItem::picture(qreal scale) const
{
    return isBlock() ? blockPicture(dictionary(), scale) : configurationPicture(*this, scale);
}

QVariantMap PaletteItem::dictionary() const
{
    if (elementType)
        return SourceElement::dictionaryForElement(*elementType, source->device()->attributes());
    if (!source)
        return ActionElement::defaultDictionary(*elementClass);
    if (!isBlock())
        return ControllerPage::defaultDictionaryWithSource(*source);
    return elementClass == &DeviceElement::classObject
               ? DeviceElement::defaultDictionaryWithSource(*source)
               : ButtonGroupElement::defaultDictionaryWithSource(*source);
}

/// The records of device and control are for the drop wells of inspectors.
std::unique_ptr<QMimeData> PaletteItem::dragData() const
{
    QVariantMap lists{{isBlock() ? BlockDrag::newActionElementProperties : ControllerPageAttributesPboardType,
                       dictionary()}};
    if (source)
        lists.insert(HIDDeviceAttributesPboardType,
                     source->device()->attributes()->dictRepresentation(false));
    if (elementType)
        lists.insert(HIDElementAttributesPboardType,
                     elementAttributesWithElementType(*elementType, source->device()->attributes())
                         ->dictRepresentation(true));
    std::unique_ptr<QMimeData> data(BlockDrag::dataWith(lists));
    if (elementType)
        data->setText(elementType->description());
    return data;
}

std::vector<PaletteItem> itemArrayForTag(int tag)
{
    const auto &categories = BlockCatalogue::categories();
    const auto category = std::ranges::find(categories, tag, &BlockCatalogue::Category::tag);
    if (tag == 0 || category == categories.end())
        return {};
    std::vector<PaletteItem> items;
    for (const BlockCatalogue::Entry &entry : category->entries)
        if (const ElementClass *found = BlockCatalogue::classNamed(entry.className))
            items.push_back(
                {found, localized(entry.description), entry.values, found->icon, localized(entry.title)});
    return items;
}

std::optional<PaletteItem> itemOfControl(const Source &source, const std::shared_ptr<ElementType> &type)
{
    if (type->hidden || !type->isListed())
        return {};
    const Class *found = CorvaneResources::classObjectWithName(
        SourceElement::classNameForElement(*type, *source->device()), &SourceElement::classObject);
    if (!found || !found->make)
        return {};
    PaletteItem item{.elementClass = static_cast<const ElementClass *>(found),
                     .isDragDisabled = !isOpen(*source),
                     .source = source,
                     .elementType = type};
    item.isDragDisabled |= item.showsActivity() && isSilent(*source);
    describeControl(item);
    return item;
}

std::vector<PaletteSection> sectionsOfSource(const Source &source)
{
    if (!source || !source->active())
        return {};
    std::vector<PaletteItem> leds, features, controls;
    qint64 buttonCount = 0;
    for (PaletteItem &item : controlItems(source)) {
        buttonCount += item.elementType->className() == "ButtonElement";
        auto &items = item.elementClass->isKindOf(LEDElement::classObject)       ? leds
                      : item.elementClass->isKindOf(FeatureElement::classObject) ? features
                                                                                 : controls;
        items.push_back(std::move(item));
    }
    std::vector<PaletteSection> sections{{"Device", deviceItems(source, buttonCount)},
                                         {"LEDs", std::move(leds)},
                                         {"Features", std::move(features)},
                                         {"Controls", std::move(controls)}};
    std::erase_if(sections, [](const PaletteSection &section) { return section.items.empty(); });
    return sections;
}
