#include "Editor/Inspector/Panels/CollectionDropImageView.h"

#include "Editor/Shared/ProgrammingItems.h"
#include "Kit/Look.h"

#include <QPainter>

constexpr int side = 40;
constexpr int margin = 6;

CollectionDropImageView::CollectionDropImageView()
{
    setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    setFixedSize(side + 2 * margin, side + 2 * margin);
    setAccessibleName(localized("Drag an item from the Programming list"));
}

void CollectionDropImageView::setElements(const Selection::Elements &elements, bool areMissing)
{
    icons_.clear();
    for (const auto &element : elements)
        if (element)
            icons_ << ProgrammingItems::iconForElement(*element);
    icons_.removeDuplicates();
    if (icons_.size() != 1)
        icons_ = {"GroupPage/Page", "GroupPage/Configuration", "GroupPage/AppGroup", "GroupPage/Group"};
    areMissing_ = areMissing;
    update();
}

void CollectionDropImageView::paintEvent(QPaintEvent *event)
{
    QFrame::paintEvent(event);
    QPainter painter(this);
    const int size = icons_.size() == 1 ? side : side / 2;
    const QColor color = Look::text(areMissing_ ? 42 : 85);
    for (int index = 0; index < icons_.size(); ++index)
        painter.drawPixmap(margin + index % 2 * size, margin + index / 2 * size,
                           Look::tintedIcon(icons_[index], color, size, devicePixelRatio()));
}
