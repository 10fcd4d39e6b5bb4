#pragma once

#include "Platform/Notifications.h"

#include <QHash>
#include <QIcon>

class HIDDevice;

/// Posted when the icon of an application has been found.
inline const Platform::NotificationName EditorResourcesApplicationIconFound{
    "EditorResourcesApplicationIconFound"};

/// The pictures of devices, as Resources/DeviceList.plist assigns them, and of applications. The scale is
/// that of the screen which shows them.
class EditorResources
{
public:
    static EditorResources &sharedResources();
    explicit EditorResources(const QVariantMap &deviceList);

    /// The name of the drawing among the icons: that of the product, of its kind, or of any device.
    QString imageNameForDevice(const HIDDevice *device) const;
    QPixmap iconForDevice(const HIDDevice *device, qreal scale);       ///< 64 wide
    QPixmap normalIconForDevice(const HIDDevice *device, qreal scale); ///< 48
    QPixmap hiliteIconForDevice(const HIDDevice *device, qreal scale); ///< 48, glowing while it is used
    QPixmap haloIconForDevice(const HIDDevice *device, qreal scale);   ///< 20, for coloured grounds

    /// The name of its icon, as `iconOfEntry` takes it; empty while it is looked for, which nobody waits for.
    QString iconNameForApplication(const QString &path);
    /// The icon that a desktop entry names in the theme, or by its path. Null where there is none.
    static QIcon iconOfEntry(const QString &name);

    static QColor activityColor() { return {41, 127, 243}; }
    /// The image with a margin of `blur` points, in which it glows; more so with more weight.
    static QPixmap imageByShadowingImage(const QPixmap &image, const QColor &color, int blur, int weight);

private:
    QVariantMap deviceDictionaryForDevice(const HIDDevice *device) const;
    QPixmap icon(const HIDDevice *device, qreal scale, const QColor &ink, int size, int margin,
                 const QColor &glow = {}, int weight = 0);

    void findIcons();
    void findIcons(const QStringList &paths);

    QVariantMap deviceList_;
    std::map<std::tuple<QString, qreal, int, int>, QPixmap> icons_;
    QHash<QString, QString> iconNames_; ///< of applications, by their paths
    QStringList soughtIcons_;           ///< the applications
    Platform::Observations observations_;
};
