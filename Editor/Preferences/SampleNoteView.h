#pragma once

#include "Editor/Forms/PropertiesController.h"

/// A note in the style that the form holds, on a piece of a page. It tells another story each time it shows.
class SampleNoteView : public ControlView
{
public:
    SampleNoteView(PropertiesController &controller, const Forms::Control &control);
    void display(const QVariant &) override { update(); }
    QSize sizeHint() const override { return {0, 220}; }
    /// With a larger font than before, the window's old size is too small for all. Texts can't give way.
    QSize minimumSizeHint() const override { return {0, 100}; }

private:
    void showEvent(QShowEvent *) override;
    void paintEvent(QPaintEvent *) override;

    const char *text_ = "";
};
