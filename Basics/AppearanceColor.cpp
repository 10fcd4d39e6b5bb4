#include "Basics/AppearanceColor.h"

#include "Platform/PropertyLists/Values.h"

using namespace Platform;

bool AppearanceColor::isDarkAqua = false;

Color AppearanceColor::color() const { return current().color.value_or(current().defaultColor); }

void AppearanceColor::setColor(const Color &color) { (isDarkAqua ? dark_ : light_).choose(color); }

void AppearanceColor::read(const QVariant &light, const QVariant &dark, bool knowsDark)
{
    light_.read(light);
    dropLight(light_.defaultColor);
    dark_.read(dark);
    if (!dark.isValid() && !knowsDark) {
        dark_.color = light_.color;
        dark_.unreadable = light_.unreadable;
    }
}

void AppearanceColor::dropLight(const Color &color)
{
    if (light_.color && light_.color->vxw_isEqualToColor(color))
        light_.color.reset();
}

void AppearanceColor::Choice::read(const QVariant &value)
{
    if (!isString(value) && !isData(value))
        return;
    color = isString(value) ? Color::vxw_colorWithString(value.toString())
                            : Color::vxw_colorWithArchivedData(value.toByteArray());
    if (color && !color->rgba())
        color.reset();
    unreadable = color ? QVariant() : value;
}

void AppearanceColor::Choice::choose(const Color &chosen)
{
    color = chosen.vxw_isEqualToColor(defaultColor) ? std::nullopt : std::optional(chosen);
    unreadable.clear();
}

QVariant AppearanceColor::Choice::stored() const { return color ? color->vxw_archivedData() : unreadable; }
