#pragma once

#include "Basics/CorvaneUndoManager.h"
#include "Editor/Forms/PropertiesController.h"
#include "Kit/Layout.h"
#include "Kit/TextArea.h"

/// A text of several lines, each letter of which is written.
class LinesView : public ControlView
{
public:
    LinesView(PropertiesController &controller, const Forms::Control &control)
        : ControlView(controller, control)
    {
        field_->setUndoRedoEnabled(false);
        field_->setTabChangesFocus(true);
        field_->installEventFilter(this);
        prepareField(field_);
        addGrowing(field_);
        field_->setMinimumHeight(4 * fontMetrics().lineSpacing() + 12);
        setToolTip(toolTip() + "\n" +
                   localized("The Tab key adds a tab, which the block types too. Ctrl+Tab leads on."));
        connect(field_, &QPlainTextEdit::textChanged, this, [this] {
            const QString before = std::exchange(shown_, text());
            if (shown_ == before)
                return;
            if (field_->beginsStep())
                UndoStep::begin();
            write(shown_);
        });
    }

    void display(const QVariant &value) override
    {
        field_->setPlaceholderText(value.isValid() ? QString() : differingText());
        if (value.toString() == shown_)
            return;
        const QSignalBlocker quiet(field_);
        field_->replaceText(shown_ = value.toString());
    }

    int neededWidth() const override { return PropertiesController::formWidth(); }

protected:
    /// Or each letter would be a step where the control is of a kind of its own.
    const QWidget *run() const override { return this; }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::FocusOut)
            UndoStep::begin();
        return false;
    }

    /// `toPlainText` would turn a no-break space into a blank.
    virtual QString text() const
    {
        return field_->document()
            ->toRawText()
            .replace(QChar::ParagraphSeparator, '\n')
            .replace(QChar::LineSeparator, '\n');
    }

    TextArea *field_ = new TextArea;

private:
    QString shown_;
};
