#pragma once

#include "Editor/Forms/FormSubject.h"
#include "Editor/Shared/Typing.h"
#include "Kit/Deferred.h"

#include <QWidget>

class QBoxLayout;
class QTabWidget;

/// The widgets of one control of a form.
class ControlView : public QWidget
{
public:
    ControlView(PropertiesController &controller, const Forms::Control &control);
    /// The view for the row's kind of control.
    static ControlView *make(PropertiesController &controller, const Forms::Control &control);

    /// Shows the value, which is invalid where the objects differ. Must not write, nor touch what the user is
    /// in the middle of: it is called at every change of any of the objects.
    virtual void display(const QVariant &value) = 0;
    /// Takes in what the user has not finished.
    virtual void finishEditing() {}
    /// For controls in which something can be half typed. It is taken in before commands.
    virtual Typing typing() const { return Typing::None; }
    /// What it would write as it stands; only pop-ups are asked.
    virtual QVariant chosenValue() const { return {}; }
    virtual void selectText() {}
    /// Waits for the user to press what the objects are to have, where the control can do that.
    virtual void beginCapture() {}
    /// The width below which something would be cut off.
    virtual int neededWidth() const { return minimumSizeHint().width(); }

    const Forms::Control &control() const { return control_; }
    /// The row's value in each of the objects that it is for.
    QVariantList valueOfEach() const;
    /// In the field, undo and redo are those of the programming, and dragged items don't type their names.
    static void prepareField(QWidget *field);
    /// "<Multiple>"
    static QString differingText();

protected:
    /// Adds the widget that the user works with. It gets the row's name.
    void addMain(QWidget *widget, int stretch = 1);
    /// The same for one that takes the height that the form has left, with what is added after it below it.
    void addGrowing(QWidget *widget);
    void write(const QVariant &value);
    /// What the control's edits are one undo step with: for one object all ordinary ones in a row, for
    /// several only those in the same field or slider.
    virtual const QWidget *run() const;
    /// What a new value changes in an object that has these.
    Forms::Values changesFor(const QVariant &value, const Forms::Values &own) const;

    PropertiesController &controller_;
    const Forms::Control &control_;
    QBoxLayout *layout_;
};

/// Lays out a table of controls, shows the subject's values in them, writes the user's edits to it, and
/// follows its changes.
class PropertiesController : public QWidget
{
public:
    /// In an inspector.
    static int formWidth();

    struct Options {
        /// The room that labels and their controls must share.
        int width;
        /// Keeps the chosen tab under the name from one form to the next, and outlives this one.
        QVariantMap *memory = nullptr;
        const char *name = nullptr;
    };

    PropertiesController(Forms::Controls controls, std::shared_ptr<FormSubject> subject,
                         const Options &options);
    ~PropertiesController() override;

    /// What was last remembered in any window; a new one starts from it.
    static QVariantMap &sharedMemory();

    FormSubject &subject() const { return *subject_; }
    /// None for a draft.
    const Selection::Elements &elements() const;
    const Forms::Values &values() const { return values_; }
    const Forms::Controls &controls() const { return controls_; }
    /// The view of the table's row with that index; null for a tab.
    ControlView *viewAt(size_t index) const { return rows_.at(index).view; }
    /// The view so many rows below that one.
    ControlView &neighbour(const ControlView &view, int offset) const;
    /// Null where the table has no tabs.
    QTabWidget *tabs() const { return tabs_; }
    /// Turns to the tab that the view stands on.
    void showTabOf(const ControlView &view);

    /// A user's edit, which is an undo step of its own. Only those in a row that name the same `run` are one.
    void write(const std::vector<Forms::Values> &changes, const QWidget *run = nullptr,
               const char *onlyFor = nullptr);
    /// The same for what follows from the values that an object has.
    void write(const std::function<Forms::Values(const Forms::Values &own)> &change,
               const QWidget *run = nullptr, const char *onlyFor = nullptr);
    /// The same for what is more than new values, and so not for drafts.
    void edit(const std::function<void(CorvaneElement &)> &change, const QWidget *run = nullptr);
    /// The form shows these in place of the subject's values, or beside them, from the end of this turn on:
    /// what a drag would write, or how far a view has come that other rows depend on.
    void showInstead(const Forms::Values &values);
    void stopShowing(const QStringList &properties);
    /// Whether a refresh is the one that ends an edit in this form.
    bool localChange() const { return localChange_; }
    void updateViews();
    void finishEditing();
    void beginCapture();
    Typing typing() const;
    /// Not what is being captured, which is no typing.
    void finishTyping();

    /// Called after each refresh, for what stands around the form, such as the button that applies a draft.
    std::function<void()> updated;

private:
    struct Row {
        ControlView *view = nullptr;
        QWidget *whole = nullptr; ///< with its label and what joins it; a tab's page
    };

    void layOut();
    void rememberTab();
    QWidget *withLabel(ControlView *view, QWidget *content, int labelWidth);
    void updateRow(const Forms::Control &control, const Row &row);
    QVariant shownValue(const ControlView &view) const;

    const Forms::Controls controls_;
    const std::shared_ptr<FormSubject> subject_;
    const Options options_;
    Forms::Values values_;
    Forms::Values shownInstead_;
    std::vector<Row> rows_; ///< one for each control
    QTabWidget *tabs_ = nullptr;
    bool localChange_ = false;
    OnceAfterTurn update_{[this] { updateViews(); }};
    Platform::Observations observations_;
};
