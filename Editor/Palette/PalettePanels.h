#pragma once

#include "Kit/VXSplitView.h"
#include "Platform/Notifications.h"

class HIDActivitySource;
class PaletteDescriptionView;
class PaletteList;
class PaletteSourceView;
class QScrollArea;

/// A panel of a palette: a list of items above the description of the selected one. The description
/// is as high as the user last dragged it in any window.
class PaletteContentController : public VXSplitView, public Platform::Object
{
public:
    int descriptionPanelHeight() const;
    void setDescriptionPanelHeight(int paneHeight);

protected:
    explicit PaletteContentController(const QString &nameOfList);
    void describeSelectedItem();

    PaletteList *const items_;
    Platform::Observations observations_;

private:
    PaletteDescriptionView *const description_;
    QScrollArea *const descriptionPane_;
};

/// The blocks that belong to no device, one category at a time.
class PaletteObjectController : public PaletteContentController
{
public:
    PaletteObjectController();
    void buildContentForIdentifier(int tag);
};

/// The attached devices, and the items of the selected one.
class PaletteSourceController : public PaletteContentController
{
public:
    PaletteSourceController();

private:
    void buildSourceViews();
    int rowOf(const Platform::Object *source) const;
    PaletteSourceView *sourceView(int row) const;
    void buildControlViews();
    void sourceAdded(const Platform::Notification &notification);
    void namesChanged();

    PaletteList *const sources_;
    std::shared_ptr<HIDActivitySource> shownSource_;
};
