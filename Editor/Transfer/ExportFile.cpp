#include "Editor/Transfer/ExportFile.h"

#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Transfer/CheckedReader.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/PropertyLists/Values.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/VirtualDevices/VirtualDevice.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"

#include <QFileInfo>
#include <QStandardPaths>

using namespace Platform;
using namespace ProgrammingItems;

namespace ExportFile
{

/// The file has places of its own for them.
static QVariantMap withoutDependencies(QVariantMap item)
{
    item.removeIf([](const auto &entry) { return entry.key().startsWith("Dependent"); });
    return item;
}

QVariantMap contentOf(const Items &items, const QString &userDescription)
{
    Items exported = outermost(items);
    ExportDependencies dependencies;
    for (const Item &item : exported) {
        if (const auto collection = as<ElementCollection>(item))
            dependencies.merge(collection->exportDependencies());
    }
    for (const auto &device : dependencies.virtualDevices)
        exported.push_back(as<VirtualDevice>(device));

    QVariantList collections;
    for (const Item &item : outermost(exported)) {
        if (const auto collection = as<ElementCollection>(item))
            collections << withoutDependencies(collection->scratchpadRepresentation());
        else if (const auto device = as<VirtualDevice>(item))
            collections << device->scratchpadRepresentation();
    }
    if (collections.isEmpty())
        return {};

    QVariantMap content{{"Collection", collections},
                        {"ProgrammingInfo", QVariantMap{{"ProgrammingDescription", userDescription}}}};
    QVariantList deviceTypes;
    for (const auto &type : dependencies.deviceTypes)
        deviceTypes << as<DeviceType>(type)->scratchpadRepresentation();
    if (!deviceTypes.isEmpty())
        content["DeviceType"] = deviceTypes;
    if (const auto &used = dependencies.sharedValueIdentifiers; !used.empty())
        content["SharedValue"] =
            RootGroup::defaultRootGroup()->sharedValueController().dictionaryRepresentation(
                std::set(used.begin(), used.end()));
    return content;
}

static QString nameOf(const DeviceType &type)
{
    return formatted("%@ %@", type.manufacturer(), type.product());
}

QVariantMap contentOfDeviceTypes(const DeviceTypeVersions &types, const QString &userDescription)
{
    if (types.empty())
        return {};
    QVariantList items;
    for (const auto &type : types)
        items << type->scratchpadRepresentation();
    return {{"DeviceType", items},
            {"DeviceTypeInfo", QVariantMap{{"DeviceTypeName", nameOf(*types.front())},
                                           {"DeviceTypeDescription", userDescription}}}};
}

QString fileNameFor(const QString &title)
{
    QString name = title;
    for (QChar &character : name) {
        if (character == '/' || character.category() == QChar::Other_Control)
            character = ' ';
    }
    // File dialogs read a tilde as the home folder and a dollar sign as a variable.
    while (!name.isEmpty() && QStringView(u". ~$").contains(name.front()))
        name.remove(0, 1);
    name = name.simplified().left(80); // at most 240 of the 255 bytes that a name can have
    if (!name.isEmpty() && name.back().isHighSurrogate())
        name.chop(1);
    return (name.isEmpty() ? localized("Gantrix Data") : name) + ".gantx";
}

static constexpr auto folderKey = "ExportFile_LastFolder";

QString usualFolder()
{
    for (const QString &folder : {UserDefaults::value(folderKey).toString(),
                                  QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)})
        if (QFileInfo(folder).isDir())
            return folder;
    return Folders::home();
}

void rememberFolderOf(const QString &path)
{
    UserDefaults::setValue(folderKey, QFileInfo(path).absolutePath());
}

namespace
{

constexpr quint64 oldestDeviceTypeVersion = 410;

/// Older files are one array, whose items say of which kind they are.
QVariantMap sortedByKind(const QVariantList &items)
{
    const QMap<QString, QString> keys{{ElementCollectionsArchivedElementPboardType, "Collection"},
                                      {"DeviceTypeArchivePboardType", "DeviceType"},
                                      {"VirtualDeviceArchivedDeviceArrayPboardType", "VirtualDevice"}};
    QVariantMap content;
    for (const QVariant &each : items) {
        const QVariantMap item = each.toMap();
        if (!isString(item["ScratchpadTitle"]))
            logNotA("title", "text");
        else if (const QString key = keys[item["ScratchpadPboardType"].toString()]; !key.isEmpty())
            content[key] = content[key].toList() << each;
    }
    return content;
}

/// The dictionaries in the contents of a list of items.
std::vector<QVariantMap> dictionariesIn(const QVariant &items)
{
    std::vector<QVariantMap> dictionaries;
    for (const QVariant &item : isArray(items) ? items.toList() : QVariantList()) {
        const QVariant content = item.toMap().value("ScratchpadContent");
        if (!isArray(content)) {
            logNotA("content", "array");
            continue;
        }
        for (const QVariant &each : content.toList()) {
            if (isDictionary(each))
                dictionaries.push_back(each.toMap());
        }
    }
    return dictionaries;
}

void takeText(QString &text, const QVariant &dictionary, const char *key)
{
    if (const QVariant value = dictionary.toMap().value(key); isString(value))
        text = value.toString();
}

/// Answers whether all collections could be read.
bool readItems(ElementGroup &parent, const QVariantMap &content)
{
    QVariantList dictionaries;
    for (const QVariantMap &dictionary : dictionariesIn(content["Collection"]))
        dictionaries << dictionary;
    parent.modifierHierarchyWillChange();
    parent.buildPages(CheckedReader::soundElements(dictionaries));
    parent.modifierHierarchyDidChange();
    parent.currentElementController()->resetElementIdentifiers(false);
    const bool isComplete = RootGroup::countOfBuilt(parent) >= RootGroup::countOfStored(dictionaries);

    for (const QVariantMap &dictionary : dictionariesIn(content["VirtualDevice"])) {
        const auto device = VirtualDevice::virtualDeviceWithDictionary(dictionary);
        if (device && !VirtualDeviceController::sharedController().virtualDeviceWithSerialNumber(
                          device->serialNumber()))
            parent.addChild(device, parent.children().size());
    }
    return isComplete;
}

} // namespace

bool Import::hasProgramming() const
{
    const auto group = as<ElementCollection>(rootGroup->childAtIndex(0));
    return group && !group->children().empty();
}

QVariant propertyListIn(const QString &path)
{
    constexpr qint64 largestFile = 256
                                   << 20; // a film that was handed over by mistake must not fill the memory
    return QFileInfo(path).size() > largestFile ? QVariant() : readPropertyListFile(path).value;
}

std::optional<Import> read(const QString &path) { return read(path, propertyListIn(path)); }

std::optional<Import> read(const QString &path, const QVariant &file)
{
    if (!isDictionary(file) && !isArray(file))
        return {};
    const QVariantMap content = isArray(file) ? sortedByKind(file.toList()) : file.toMap();

    Import import;
    import.rootGroup = std::make_shared<RootGroup>();
    const auto parent = std::make_shared<ElementGroup>();
    parent->setTitle(localized("Imported from '%@'", QFileInfo(path).fileName()));
    parent->disable();
    import.rootGroup->addChildren({parent});
    import.isPartlyRead = !readItems(*parent, content);
    takeText(import.programmingDescription, content["ProgrammingInfo"], "ProgrammingDescription");
    if (isDictionary(content["SharedValue"])) {
        import.rootGroup->sharedValueController().importSharedValues(content["SharedValue"].toMap());
        import.rootGroup->sharedValueController().resetSharedValueIdentifiers();
    }

    for (const QVariantMap &dictionary : dictionariesIn(content["DeviceType"])) {
        if (auto type = DeviceType::withDictionary(dictionary, oldestDeviceTypeVersion))
            import.deviceTypes.push_back(std::move(type));
    }
    if (!import.deviceTypes.empty())
        import.deviceTypeName = nameOf(*import.deviceTypes.front());
    takeText(import.deviceTypeName, content["DeviceTypeInfo"], "DeviceTypeName");
    takeText(import.deviceTypeDescription, content["DeviceTypeInfo"], "DeviceTypeDescription");
    return import;
}

void importDeviceTypes(const Import &import)
{
    // Types that only came along with programming are not listed until such a device is met.
    KnownDevicesController::sharedController().importDeviceTypes(import.deviceTypes,
                                                                 !import.hasProgramming());
}

} // namespace ExportFile
