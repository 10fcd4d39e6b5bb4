#include "Editor/Inspector/Panels/ListView.h"

#include "Editor/Shared/Commands.h"

#include <QPushButton>
#include <QTreeWidget>

ListView::ListView(PropertiesController &controller, const Forms::Control &control, const QString &name,
                   std::vector<CellList::Column> columns)
    : ControlView(controller, control), list_(new CellList(name, std::move(columns)))
{
    addGrowing(list_);
    list_->setMinimumHeight(112); // with its buttons
    list_->prepareField = prepareField;
    // Or it would go on to the blocks on the page.
    Commands::offer(&list_->view(), {{Command::Delete, [this] { remove_->click(); },
                                      [this] { return CommandState{remove_ && remove_->isEnabled()}; }}});
}

void ListView::addRemoveButton(const std::function<void(const QVariantList &)> &remove,
                               const QString &toolTip)
{
    remove_ = list_->addRemoveButton(remove, toolTip);
}

QVariantList ListView::keysWith(const QVariant &key) const
{
    const QVariantList selected = list_->selectedKeys();
    return selected.contains(key) ? selected : QVariantList{key};
}

CellList::Cell ListView::box(bool isInAll, bool isInAny, const QString &text)
{
    return {int(isInAll ? Qt::Checked : isInAny ? Qt::PartiallyChecked : Qt::Unchecked), text};
}
