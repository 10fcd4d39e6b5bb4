#pragma once

#include "Basics/Color.h"

#include <QVariant>

/// A colour that the user chooses for the light and for the dark appearance of the desktop. Where nothing is
/// chosen the default of the appearance holds.
class AppearanceColor
{
public:
    /// Whether the desktop is dark now. The editor keeps it up to date.
    static bool isDarkAqua;

    AppearanceColor(const Color &lightDefault, const Color &darkDefault)
        : light_{lightDefault, {}, {}}, dark_{darkDefault, {}, {}}
    {
    }

    /// The next three speak of the present appearance.
    Color color() const;
    Color defaultColor() const { return current().defaultColor; }
    /// The default counts as no choice.
    void setColor(const Color &color);

    /// Takes what is stored. Settings from before there was a dark appearance use the light colour for both.
    void read(const QVariant &light, const QVariant &dark, bool knowsDark);
    QVariant lightValue() const { return light_.stored(); }
    QVariant darkValue() const { return dark_.stored(); }
    /// Gives up the light colour if it is this one.
    void dropLight(const Color &color);

private:
    struct Choice {
        Color defaultColor;
        std::optional<Color> color;
        /// A stored value that gives no colour here, such as another system's archive. It stays in the
        /// settings until the user chooses a colour.
        QVariant unreadable;

        void read(const QVariant &value);
        void choose(const Color &chosen);
        QVariant stored() const;
    };
    const Choice &current() const { return isDarkAqua ? dark_ : light_; }

    Choice light_;
    Choice dark_;
};
