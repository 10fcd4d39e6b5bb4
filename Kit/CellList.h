#pragma once

#include <QIcon>
#include <QVariant>
#include <QWidget>

#include <functional>

class QBoxLayout;
class QPushButton;
class QTreeWidget;

/// A list whose cells are labels, check boxes, texts that can be edited and pop-ups, with buttons below it.
/// It only shows: an edit is reported, and the owner answers with the rows as they are then.
class CellList : public QWidget
{
public:
    enum Kind {
        Label,
        Check, ///< its value is a `Qt::CheckState`; the user's click never leaves it half set
        /// Its choices side by side, of which the last means none of the others. Without such a value none is
        /// chosen.
        Segments,
        Text,
        PopUp ///< its value is that of one of its choices
    };
    struct Column {
        QString title = {}; ///< without any, the list has no header
        Kind kind = Label;
        QString toolTip = {};
        bool isNarrow = false; ///< only as wide as its cells need, as a column of boxes is
    };
    /// One without a value is a line.
    struct Choice {
        QVariant value;
        QString title;
    };
    struct Cell {
        QVariant value = {};
        /// Beside a check box; in the other kinds it shows, dimmed, where there is no value or no such
        /// choice.
        QString text = {};
        QIcon icon = {};
        QString toolTip = {};
        bool isEnabled = true;
        std::vector<Choice> choices = {};
        QString suffix = {}; ///< follows a label, dimmed
    };
    struct Row {
        QVariant key; ///< by which the selection and a cell in editing stay with their row
        std::vector<Cell> cells;
    };

    CellList(const QString &name, std::vector<Column> columns);
    ~CellList() override;

    /// What the user is typing stays as it is.
    void setRows(std::vector<Row> rows);
    const std::vector<Row> &rows() const { return rows_; }

    QVariantList selectedKeys() const;
    /// Scrolls to the first of them.
    void select(const QVariantList &keys);
    void scrollTo(const QVariant &key);
    void setTextWhenEmpty(const QString &text);
    void edit(const QVariant &key, int column);
    /// Takes in what is being typed.
    void finishEditing();
    bool isTyping() const;

    /// A button that needs a selection is disabled without one.
    QPushButton *addButton(const QString &title, const std::function<void()> &action,
                           const QString &toolTip = {}, bool needsSelection = false);
    /// The Delete key presses it too.
    QPushButton *addRemoveButton(const std::function<void(const QVariantList &keys)> &remove,
                                 const QString &toolTip = {});
    QTreeWidget &view() const;
    /// Long texts wrap then.
    void setLinesPerRow(int lines);

    /// Never for a text that the user left untouched.
    std::function<void(const QVariant &key, int column, const QVariant &value)> edited;
    std::function<void()> selectionChanged;
    /// A text cell's field was made.
    std::function<void(QWidget *field)> prepareField;

private:
    class View;
    class Cells;

    int indexOf(const QVariant &key) const;
    void display(int index);
    void report(int row, int column, const QVariant &value);

    const std::vector<Column> columns_;
    std::vector<Row> rows_;
    int linesPerRow_ = 1;
    View *view_;
    QBoxLayout *buttons_;
};
