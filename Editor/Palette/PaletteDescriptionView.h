#pragma once

#include "Editor/Palette/PaletteItem.h"

#include <QWidget>

/// Tells of the selected item: its icon, title and values, a warning if there is one, and what it does. It is
/// as high as its texts need at its width.
class PaletteDescriptionView : public QWidget
{
public:
    PaletteDescriptionView();

    /// With null it is empty.
    void setItem(const PaletteItem *item);

    int heightForWidth(int width) const override;

private:
    void paintEvent(QPaintEvent *) override;

    std::optional<PaletteItem> item_;
};
