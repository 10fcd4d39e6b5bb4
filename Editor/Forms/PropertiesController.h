#pragma once

#include "Editor/Forms/Panel.h"

#include <QWidget>

class QBoxLayout;

/// The widgets of one row of a panel.
class ControlView : public QWidget
{
public:
    ControlView(PropertiesController &controller, const Inspector::Control &control);
    /// The view for the row's kind of control.
    static ControlView *make(PropertiesController &controller, const Inspector::Control &control);

    /// Shows the value, which is invalid where the objects differ. Must not write.
    virtual void display(const QVariant &value) = 0;
    /// Takes in what the user has not finished.
    virtual void finishEditing() {}
    virtual void updateToolTips(bool areWanted);
    /// What it would write as it stands; only pop-ups are asked.
    virtual QVariant chosenValue() const { return {}; }
    virtual void selectText() {}
    /// Waits for the user to press what the objects are to have, where the control can do that.
    virtual void beginCapture() {}
    /// The width below which something would be cut off.
    virtual int neededWidth() const { return minimumSizeHint().width(); }

    const Inspector::Control &control() const { return control_; }
    /// In the field, undo and redo are those of the programming, and dragged items don't type their names.
    static void prepareField(QWidget *field);
    /// "<Multiple>"
    static QString differingText();

protected:
    /// Adds the widget that the user works with. It gets the row's name.
    void addMain(QWidget *widget, int stretch = 1);
    QVariant valueIn(const CorvaneElement &element) const;
    void write(const QVariant &value);

    PropertiesController &controller_;
    const Inspector::Control &control_;
    QBoxLayout *layout_;
};

/// The form of a panel, for some objects. It shows what they have in common, writes an edit to all of them as
/// one undo step, and follows their changes.
class PropertiesController : public QWidget
{
public:
    static constexpr int formWidth = 248;

    /// `memory` keeps the chosen tab from one form to the next, and outlives this.
    PropertiesController(const Inspector::Panel &panel, Inspector::Elements elements, QVariantMap &memory);
    ~PropertiesController() override;

    /// What was last remembered in any window; a new one starts from it.
    static QVariantMap &sharedMemory();

    const Inspector::Elements &elements() const { return elements_; }
    const Inspector::Values &values() const { return values_; }
    bool hasControls() const { return !rows_.empty(); }
    /// The view so many rows below that one.
    ControlView &neighbour(const ControlView &view, int offset) const;

    /// A user's edit: the change is made to every object. Edits of one object in a row are one undo step;
    /// those of several only when they name the same view, in which the user is still typing or dragging.
    void write(const std::function<void(CorvaneElement &)> &change, const ControlView *run = nullptr);
    /// Whether a refresh is the one that ends an edit in this form.
    bool localChange() const { return localChange_; }
    void updateViews();
    void aboutToSave();
    void beginCapture();

private:
    struct Row {
        ControlView *view;
        QWidget *whole; ///< with its label
    };

    void layOut(const Inspector::Panel &panel, QVariantMap &memory);
    QWidget *withLabel(ControlView *view, int labelWidth);
    void updateLater();
    void updateToolTips();

    const Inspector::Elements elements_;
    Inspector::Values values_;
    std::vector<Row> rows_;
    bool localChange_ = false;
    bool hasWritten_ = false;
    bool isUpdateDue_ = false;
    Platform::Observations observations_;
};
