#pragma once

#include <QAbstractItemView>
#include <QEvent>

/// For views whose cells take clicks, as boxes do: `class List : public KeepsSelection<QTreeWidget>`. Such a
/// click is for all selected rows, so they stay selected.
template <class View>
class KeepsSelection : public View
{
protected:
    bool edit(const QModelIndex &index, QAbstractItemView::EditTrigger trigger, QEvent *event) override
    {
        return wasTaken_ = View::edit(index, trigger, event);
    }

    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index,
                                                         const QEvent *event) const override
    {
        const bool isRelease = event && event->type() == QEvent::MouseButtonRelease;
        return isRelease && wasTaken_ ? QItemSelectionModel::NoUpdate : View::selectionCommand(index, event);
    }

private:
    bool wasTaken_ = false;
};
