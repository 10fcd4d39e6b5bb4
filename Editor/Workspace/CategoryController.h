#pragma once

#include "Platform/Object.h"

class CollectionWSController;
class QMenu;
class QWidget;

/// One of the lists that the main window's left panel shows, one at a time.
class CategoryController
{
public:
    using Topic = std::shared_ptr<Platform::Object>;

    /// The window's side of it.
    class Host
    {
    public:
        /// Shows the pane of the object, or none. The pane that is there stays unless it is to be repeated.
        virtual void showTopic(const Topic &topic, bool allowRepeats) = 0;
        virtual CollectionWSController &currentPane() const = 0;
        /// Makes the programming the category that is shown.
        virtual void showProgramming() = 0;

    protected:
        ~Host() = default;
    };

    explicit CategoryController(Host &host) : host_(host) {}
    virtual ~CategoryController() = default;

    virtual QString title() const = 0;
    /// The window makes it its child.
    virtual QWidget *listView() const = 0;
    /// The menu of the button beside the categories.
    virtual void fillActionMenu(QMenu &menu) = 0;

    virtual void becomeCurrentController() { current_ = true; }
    virtual void resignCurrentController();

    virtual bool canExportCurrentSelection() const = 0;
    virtual QString defaultExportFilename() const;
    /// What the selection lacks without the rest of the category.
    virtual QString missingFromSelection() const { return {}; }
    /// What an export file holds of everything in the category, or of its selection. Empty when there is
    /// nothing.
    virtual QVariantMap scratchpadDictionary(bool everything, const QString &userDescription) const = 0;
    /// Asks what to export and where to, and tells the user when that fails.
    void doExportSelection();

protected:
    /// Does nothing while another category is shown.
    void changeTopic(const Topic &topic, bool allowRepeats = false);

    Host &host_;

private:
    bool askForExportOptions();

    bool current_ = false;
    bool exportsEverything_ = true;
    QString exportDescription_;
};
