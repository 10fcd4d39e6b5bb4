#pragma once

#include "Editor/Shared/Selection.h"

#include <QFrame>

/// Shows what kind of item some blocks switch: the kind's icon, or four small ones for none or several kinds.
/// It is the form around it that takes the drop of another item.
class CollectionDropImageView : public QFrame
{
public:
    CollectionDropImageView();
    /// Null stands for a block without an item. Where the items are missing, the picture is faint.
    void setElements(const Selection::Elements &elements, bool areMissing);

private:
    void paintEvent(QPaintEvent *event) override;

    QStringList icons_;
    bool areMissing_ = false;
};
