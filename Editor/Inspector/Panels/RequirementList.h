#pragma once

#include "Kit/CellList.h"

/// Modifiers or buttons, each of which blocks can require to be ON or OFF, or not use.
class RequirementList : public CellList
{
public:
    /// As the blocks answer them. Where blocks differ, theirs are combined as bits.
    enum State { NotUsed = 1, On = 2, Off = 4 };

    /// A choice in a selected row is one for all that are selected.
    RequirementList(const QString &name, const QString &textWhenEmpty,
                    const std::function<void(const QVariantList &keys, State state)> &require);

    static Row row(const QVariant &key, const QString &title, int states, const QString &place = {});

private:
    QSize sizeHint() const override { return {0, 5 * 22 + 4}; }
    QSize minimumSizeHint() const override { return sizeHint(); }
};
