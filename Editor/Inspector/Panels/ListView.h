#pragma once

#include "Editor/Forms/PropertiesController.h"
#include "Kit/CellList.h"

/// A row of a form that is a list over its whole width.
class ListView : public ControlView
{
public:
    ListView(PropertiesController &controller, const Forms::Control &control, const QString &name,
             std::vector<CellList::Column> columns);

    void finishEditing() override { list_->finishEditing(); }
    Typing typing() const override { return list_->isTyping() ? Typing::Waiting : Typing::None; }
    int neededWidth() const override { return PropertiesController::formWidth(); }

protected:
    void addRemoveButton(const std::function<void(const QVariantList &keys)> &remove,
                         const QString &toolTip = {});
    /// The rows that a click on that one's box is for: all the selected ones, if it is among them.
    QVariantList keysWith(const QVariant &key) const;
    static CellList::Cell box(bool isInAll, bool isInAny, const QString &text = {});

    CellList *const list_;

private:
    QPushButton *remove_ = nullptr;
};
