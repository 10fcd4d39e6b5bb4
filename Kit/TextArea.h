#pragma once

#include <QGuiApplication>
#include <QMimeData>
#include <QMouseEvent>
#include <QPlainTextEdit>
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
    using Field::Field;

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
        prepareFor(text);
        this->setPlainText(text);
        QTextCursor caret = this->textCursor();
        caret.setPosition(this->hasFocus() ? endOfChange(before, this->toPlainText()) : 0);
        this->setTextCursor(caret);
    }

    /// Whether the edit that made one text of the other begins a step of undo. It does where text goes, but
    /// for letter after letter, and at each new line: what stood there before comes back by itself.
    bool beginsStep(const QString &before, const QString &after)
    {
        const auto start = std::ranges::mismatch(before, after).in2 - after.begin();
        const QStringView added = QStringView(after).first(endOfChange(before, after)).sliced(start);
        const qsizetype gone = before.size() + added.size() - after.size();
        const bool wasGoing = std::exchange(isGoing_, gone && added.isEmpty());
        return gone > 1 || (gone && !wasGoing) || added.contains('\n');
    }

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
    bool isGoing_ = false; ///< the text, letter after letter
};

using TextArea = BasicTextArea<QPlainTextEdit>;
using StyledTextArea = BasicTextArea<QTextEdit>;
