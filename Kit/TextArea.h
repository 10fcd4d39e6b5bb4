#pragma once

#include <QGuiApplication>
#include <QMimeData>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextEdit>

/// Where the later text last differs from the earlier one. After undo the caret belongs there.
inline int endOfChange(const QString &before, const QString &after)
{
    const auto [left, right] = std::ranges::mismatch(before, after);
    const auto end = std::mismatch(before.crbegin(), std::reverse_iterator(left), after.crbegin(),
                                   std::reverse_iterator(right));
    return int(after.crend() - end.second);
}

/// A text field of several lines. Qt's own are never used as they are: those of 6.4 crash when they are to
/// paste data that has no format, which is what an empty clipboard holds.
template <class Field>
class BasicTextArea : public Field
{
public:
    explicit BasicTextArea(QWidget *parent = nullptr) : Field(parent)
    {
        QObject::connect(this->document(), &QTextDocument::contentsChange, this,
                         [this](int place, int gone, int added) { followEdit(place, gone, added); });
    }

    /// Before the text comes in. Qt seeks the end of a word anew for each line, which for a word of megabytes
    /// takes half a minute.
    void prepareFor(const QString &text)
    {
        qsizetype length = 0;
        for (const QChar character : text)
            if ((length = character.isSpace() ? 0 : length + 1) > 10'000)
                return this->setWordWrapMode(QTextOption::WrapAnywhere);
    }

    /// With what undo brings back, or another part of the editor.
    void replaceText(const QString &text)
    {
        const QString before = this->toPlainText();
        const int firstLine = this->verticalScrollBar()->value();
        prepareFor(text);
        this->setPlainText(text);
        this->verticalScrollBar()->setValue(firstLine);
        QTextCursor caret = this->textCursor();
        caret.setPosition(this->hasFocus() ? endOfChange(before, this->toPlainText()) : 0);
        this->setTextCursor(caret);
    }

    /// Whether the last edit begins a step of undo. All do but letters that are typed one after another, or
    /// deleted one after another, at one place in one line.
    bool beginsStep() const { return beginsStep_; }

protected:
    void insertFromMimeData(const QMimeData *source) override
    {
        if (!source || source->formats().isEmpty())
            return;
        prepareFor(source->text());
        Field::insertFromMimeData(source);
    }

    /// A text that was dragged out has been let go elsewhere, and the field would hear of no release. It
    /// would scroll on, and with each step begin to drag anew.
    void mouseMoveEvent(QMouseEvent *event) override
    {
        Field::mouseMoveEvent(event);
        if (event->buttons() && !QGuiApplication::mouseButtons()) {
            QMouseEvent release(QEvent::MouseButtonRelease, event->position(), event->globalPosition(),
                                Qt::LeftButton, {}, {});
            this->mouseReleaseEvent(&release);
        }
    }

private:
    /// Qt calls a composed letter a change of its whole line, and so an accent that waits for one.
    void followEdit(int place, int gone, int added)
    {
        const QTextCursor caret = this->textCursor();
        if (place == caret.block().position() && added == caret.block().length()) {
            if (added == gone)
                return;
            added -= std::exchange(gone, 0);
            place = caret.position() - added;
        }
        const int lines = this->document()->blockCount();
        const bool isNext = place == end_ || (gone && place + 1 == end_); // by Backspace
        beginsStep_ = gone + added != 1 || added != added_ || !isNext || lines != lines_;
        added_ = added;
        end_ = place + added;
        lines_ = lines;
    }

    bool beginsStep_ = true;
    int added_ = 0; ///< letters, by the edit before
    int end_ = 0;   ///< of these
    int lines_ = 1; ///< since then
};

using TextArea = BasicTextArea<QPlainTextEdit>;
using StyledTextArea = BasicTextArea<QTextEdit>;
