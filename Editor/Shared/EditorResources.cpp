#include "Editor/Shared/EditorResources.h"

#include "Applications/ApplicationFiles.h"
#include "Kit/Look.h"
#include "Peribus/HIDDevice.h"
#include "Platform/Bundle.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/PropertyLists/PropertyList.h"

#include <QFileInfo>
#include <QPainter>

using namespace Platform;

EditorResources &EditorResources::sharedResources()
{
    static auto &resources =
        *new EditorResources(readPropertyListFile(Bundle::resource("DeviceList.plist")).value.toMap());
    return resources;
}

EditorResources::EditorResources(const QVariantMap &deviceList) : deviceList_(deviceList)
{
    if (deviceList_.isEmpty())
        logNil("propertyList");
    observations_.observe(Look::Changed, [this](const Notification &) { icons_.clear(); });
}

QVariantMap EditorResources::deviceDictionaryForDevice(const HIDDevice *device) const
{
    const QVariant any = deviceList_["Default"];
    if (!device)
        return any.toMap();
    const QVariantMap products = deviceList_["HIDDeviceManufacturer"].toMap();
    const QString product = QString("%1:%2:").arg(device->vendorID()).arg(device->productID());
    if (device->usagePage() == 0 && device->usage() == 0) {
        const auto first = products.lowerBound(product);
        return (first != products.end() && first.key().startsWith(product) ? *first : any).toMap();
    }
    const QString kind = QString("%1:%2").arg(device->usagePage()).arg(device->usage());
    return products.value(product + kind, deviceList_["HIDDeviceUsagePage"].toMap().value(kind, any)).toMap();
}

QString EditorResources::imageNameForDevice(const HIDDevice *device) const
{
    return deviceDictionaryForDevice(device).value("Image", "GenericDevice").toString();
}

QPixmap EditorResources::iconForDevice(const HIDDevice *device, qreal scale)
{
    return icon(device, scale, Look::text(85), 64, 4);
}

QPixmap EditorResources::normalIconForDevice(const HIDDevice *device, qreal scale)
{
    return icon(device, scale, Look::text(85), 48, 4);
}

QPixmap EditorResources::hiliteIconForDevice(const HIDDevice *device, qreal scale)
{
    return icon(device, scale, Look::text(85), 48, 4, activityColor(), 6);
}

QPixmap EditorResources::haloIconForDevice(const HIDDevice *device, qreal scale)
{
    return icon(device, scale, QColor(0x232629), 20, 2, Qt::white, 1);
}

QString EditorResources::iconNameForApplication(const QString &path)
{
    if (!path.isEmpty() && !iconNames_.contains(path)) {
        iconNames_.insert(path, {});
        if (soughtIcons_.isEmpty())
            Machine::current().mainLoop().callLater([this] { findIcons(); });
        soughtIcons_ << path;
    }
    return iconNames_.value(path);
}

/// Desktop files are read apart, since any of them may hang. Programs are all sought in the same list, for
/// which each thread has to read what is installed.
void EditorResources::findIcons()
{
    QStringList programs;
    for (const QString &path : std::exchange(soughtIcons_, {}))
        path.endsWith(".desktop") ? findIcons({path}) : void(programs << path);
    if (!programs.isEmpty())
        findIcons(programs);
}

void EditorResources::findIcons(const QStringList &paths)
{
    Machine::current().threads().read("Icons", [this, paths]() -> Threads::Call {
        QHash<QString, QString> found;
        for (const QString &path : paths)
            if (const QString name = applicationIconForURL(path);
                !name.startsWith('/') || QFileInfo(name).isFile())
                found[path] = name;
        return [=, this] {
            iconNames_.insert(found);
            post(EditorResourcesApplicationIconFound);
        };
    });
}

QIcon EditorResources::iconOfEntry(const QString &name)
{
    return name.startsWith('/') ? QIcon(name) : QIcon::fromTheme(name);
}

QPixmap EditorResources::icon(const HIDDevice *device, qreal scale, const QColor &ink, int size, int margin,
                              const QColor &glow, int weight)
{
    const QString name = imageNameForDevice(device);
    QPixmap &icon = icons_[{name, scale, size, weight}];
    if (icon.isNull())
        icon = imageByShadowingImage(Look::tintedIcon(name, ink, size - 2 * margin, scale), glow, margin,
                                     weight);
    return icon;
}

QPixmap EditorResources::imageByShadowingImage(const QPixmap &image, const QColor &color, int blur,
                                               int weight)
{
    const qreal scale = image.devicePixelRatio();
    const int margin = qRound(blur * scale);
    QPixmap result(image.size() + QSize(2 * margin, 2 * margin));
    result.fill(Qt::transparent);
    const QRect inner(QPoint(margin, margin), image.size());
    if (weight > 0) {
        QPixmap silhouette = result;
        QPainter painter(&silhouette);
        painter.drawPixmap(inner, image);
        painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
        painter.fillRect(silhouette.rect(), color);
        painter.end();
        // Made small and large again, it loses its edges.
        const QPixmap glow =
            silhouette
                .scaled(result.size() / std::max(margin, 1), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                .scaled(result.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        for (int pass = 0; pass < weight; ++pass)
            QPainter(&result).drawPixmap(0, 0, glow);
    }
    QPainter(&result).drawPixmap(inner, image);
    result.setDevicePixelRatio(scale);
    return result;
}
