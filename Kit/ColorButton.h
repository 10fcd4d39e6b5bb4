#pragma once

#include <QPushButton>

#include <functional>

/// Shows a colour, and lets the user choose another in the desktop's dialog, which goes with the button.
class ColorButton : public QPushButton
{
public:
    /// The button shows what was chosen only when it is told to.
    ColorButton(std::function<void(const QColor &)> chosen, bool hasOpacity = false);

    /// With an invalid one there is no swatch.
    void setColor(const QColor &color);

private:
    void choose();

    const std::function<void(const QColor &)> chosen_;
    const bool hasOpacity_;
    QColor color_;
};
