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

protected:
    void insertFromMimeData(const QMimeData *source) override
    {
        if (source && !source->formats().isEmpty())
            Field::insertFromMimeData(source);
    }
};

using TextArea = BasicTextArea<QPlainTextEdit>;
using StyledTextArea = BasicTextArea<QTextEdit>;
