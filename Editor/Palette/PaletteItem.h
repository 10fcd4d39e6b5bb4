#pragma once

#include "Editor/Shared/BlockCatalogue.h"

#include <QPixmap>

class ElementType;
class HIDActivitySource;
class QMimeData;

/// Something that the user can drag out of the palette: a kind of block, a control of a device, the device
/// itself or its driver configuration. Pictures, warnings and drag data are made when they are asked for,
/// since a device can have hundreds of controls.
struct PaletteItem {
    /// Of the block or the configuration that a drop makes.
    const ElementClass *elementClass;
    QString longDescription = {};
    BlockCatalogue::Values values = {};
    /// The drawing beside its description; none for the picture of its device.
    const char *iconName = nullptr;
    /// Controls have none: the user can rename them.
    QString fixedTitle = {};
    bool isDragDisabled = false;
    std::shared_ptr<HIDActivitySource> source = {};
    std::shared_ptr<ElementType> elementType = {};

    QString title() const;
    bool isBlock() const;
    /// Whether it stands for a control that tells when it is used.
    bool showsActivity() const;
    /// How far its control must move to be shown as used.
    qint64 outputChangeThreshold() const;
    QString valuesLine() const;
    /// Why it can't be dragged or will not act; empty when all is well.
    QString warning() const;
    QPixmap picture(qreal scale) const;
    /// What the block or the configuration is made from.
    QVariantMap dictionary() const;
    std::unique_ptr<QMimeData> dragData() const;
};

struct PaletteSection {
    QString header;
    std::vector<PaletteItem> items;
};

/// The blocks of a category; none for a tag that no category has.
std::vector<PaletteItem> itemArrayForTag(int tag);
/// Nothing for a control that the user is not offered.
std::optional<PaletteItem> itemOfControl(const std::shared_ptr<HIDActivitySource> &source,
                                         const std::shared_ptr<ElementType> &type);
/// What the device has of these: itself, LEDs, features and controls. Nothing until it can be used.
std::vector<PaletteSection> sectionsOfSource(const std::shared_ptr<HIDActivitySource> &source);
