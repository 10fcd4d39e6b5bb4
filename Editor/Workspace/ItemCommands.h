#pragma once

#include "Editor/Shared/Commands.h"
#include "Editor/Shared/ProgrammingItems.h"

class QPoint;

/// The commands on items, alike for the outline and for a group's tiles. These say only what is meant, and
/// where new things go.
class ItemCommands
{
public:
    using Item = ProgrammingItems::Item;
    using Items = ProgrammingItems::Items;
    using Group = ProgrammingItems::Group;

    /// A context menu shows no item that is disabled, and goes when it closes.
    static void popUp(QMenu *menu, const QPoint &globalPosition);

protected:
    virtual ~ItemCommands() = default;

    /// What the commands act on.
    virtual Items chosenItems() const = 0;
    /// The group whose contents are shown. It takes driver configurations, and is meant when no item is.
    virtual Group shownGroup() const = 0;
    virtual Group parentForNewElement() const { return shownGroup(); }
    /// Items were added, or with none, deleted.
    virtual void didChangeItems(const Items & /*added*/) {}
    /// After didChangeItems.
    virtual void didAddVirtualDevice(const Item & /*added*/) {}

    /// Those that make new items.
    std::vector<CommandHandler> creatingHandlers();
    /// Those that act on the chosen items.
    std::vector<CommandHandler> editingHandlers();
    /// With the commands as they are performed from the widget.
    void fillItemMenu(QMenu &menu, QWidget *from);

    void paste();

private:
    void deleteChosen();
    void addVirtualDevice(const char *className);
    void fillConfigurationMenu(QMenu &menu);
    /// None stands for the whole programming.
    Items itemsToSwitch() const;
    QString switchTitle() const;
};
