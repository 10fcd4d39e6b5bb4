#pragma once

#include <QMimeData>
#include <QPlainTextEdit>
#include <QTextEdit>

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

protected:
    void insertFromMimeData(const QMimeData *source) override
    {
        if (!source || source->formats().isEmpty())
            return;
        prepareFor(source->text());
        Field::insertFromMimeData(source);
    }
};

using TextArea = BasicTextArea<QPlainTextEdit>;
using StyledTextArea = BasicTextArea<QTextEdit>;
