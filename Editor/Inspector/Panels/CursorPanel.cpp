#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Inspector/Panels/ScreenshotPickView.h"
#include "Programming/Output/CursorElement.h"

namespace Inspector
{

namespace
{

using Action = CursorElement::Action;

/// The rows of one type of move. Where the blocks differ those of the last one show, and typing into them
/// gives all the blocks that type.
Controls page(Action action, Controls rows)
{
    for (Control &row : rows) {
        row.shownWhen = equals("Action", stored(action));
        if (holds_alternative<NumberField>(row.kind) || holds_alternative<TextField>(row.kind))
            row.write = [action, property = row.property](const QVariant &value, const Values &) {
                return Values{{property, value}, {"Action", stored(action)}};
            };
    }
    return rows;
}

/// A negative distance turns into the other direction.
template <char axis>
Values normalized(const Values &own)
{
    const QString magnitude = axis + QString("Magnitude"), direction = axis + QString("Direction");
    if (own[magnitude].toInt() >= 0)
        return {};
    return {{magnitude, -own[magnitude].toLongLong()}, {direction, -own[direction].toInt()}};
}

bool needsPlaces(const Values &values)
{
    return values.value("Action") == stored(Action::InWindow) ||
           (values.value("Action") != stored(Action::Relative) &&
            values.value("OffAction") != stored(CursorElement::DoNothing));
}

QString whatCannotWork(const Values &values)
{
    if (!needsPlaces(values) || !desktopHidesWindows())
        return {};
    if (values.value("Action") == stored(Action::InWindow))
        return localized("This desktop doesn't tell where the windows are, so the cursor will not move.");
    return localized("This desktop doesn't tell where the cursor is, so it cannot return.");
}

} // namespace

std::vector<Panel> cursorPanels()
{
    constexpr NumberField pixels{Number::Integer, "pixels"};
    const Controls type{{.label = "Type",
                         .property = "Action",
                         .kind = PopUp{{{stored(Action::Relative), "Relative Movement"},
                                        {stored(Action::Absolute), "Screen Position"},
                                        {stored(Action::InWindow), "Window Position"}}},
                         .toolTip = "The type of cursor movement",
                         .whereDiffering = Shown::Last},
                        {{}, nullptr, Remark{.text = whatCannotWork, .isAlert = true}}};
    const Controls relative{
        {"Horizontal", "XMagnitude", NumberField{Number::Integer, "pixels", 0, normalized<'X'>},
         "The horizontal distance that the cursor will move each the input turns ON"},
        {{},
         "XDirection",
         PopUp{{{-1, "Left"}, {1, "Right"}}},
         "The horizontal direction that the cursor will move each the input turns ON"},
        {"Vertical", "YMagnitude", NumberField{Number::Integer, "pixels", 0, normalized<'Y'>},
         "The vertical distance that the cursor will move each the input turns ON"},
        {{},
         "YDirection",
         PopUp{{{-1, "Up"}, {1, "Down"}}},
         "The vertical direction that the cursor will move each the input turns ON"}};
    const Controls absolute{
        {"Horizontal", "X Location", pixels,
         "The horizontal location on the screen where the cursor will go to when the input turns ON"},
        {"Vertical", "Y Location", pixels,
         "The vertical location on the screen where the cursor will go to when the input turns ON"},
        {"Left Edge", "MinimumX", pixels,
         "The horizontal coordinate of the left edge of the reference screen.  If the current screen is "
         "different, then the destination point will be scaled."},
        {"Right Edge", "MaximumX", pixels,
         "The horizontal coordinate of the right edge of the reference screen.  If the current screen is "
         "different, then the destination point will be scaled."},
        {"Top Edge", "MinimumY", pixels,
         "The vertical coordinate of the top edge of the reference screen.  If the current screen is "
         "different, then the destination point will be scaled."},
        {"Bottom Edge", "MaximumY", pixels,
         "The vertical coordinate of the bottom edge of the reference screen.  If the current screen is "
         "different, then the destination point will be scaled."}};
    const Controls inWindow{
        {"Horizontal", "X Location", pixels,
         "The horizontal location in the current window where the cursor will go to when the input turns ON"},
        {"Vertical", "Y Location", pixels,
         "The vertical location in the current window where the cursor will go to when the input turns ON"},
        {"Corner", "Corner",
         PopUp{{{stored(WindowPointerTask::TopLeft), "Top Left"},
                {stored(WindowPointerTask::TopRight), "Top Right"},
                {stored(WindowPointerTask::BottomLeft), "Bottom Left"},
                {stored(WindowPointerTask::BottomRight), "Bottom Right"}}},
         "The cursor's position is relative to this corner of the window"},
        {"Window", "UseWindowName",
         RadioButtons{.choices = {{false, "In Front"}, {true, "With a Name"}}, .lastOpensField = true}},
        {.label = "Name",
         .property = "WindowName",
         .kind = TextField::Line,
         .enabledWhen = isOn("UseWindowName"),
         .placeholder = "Window Name"}};
    const Controls offAction{{"OFF Action", "OffAction",
                              RadioButtons{{{stored(CursorElement::DoNothing), "Do Nothing"},
                                            {stored(CursorElement::ReturnCursor), "Return Cursor"}}}}};
    const Controls viewer{{{}, nullptr, custom<ScreenshotPickView>(), "Open the Screenshot Viewer window"}};
    return {{"CursorPropertiesController",
             {"CursorElement"},
             type + extensionOffer(needsPlaces) + page(Action::Relative, relative) +
                 page(Action::Absolute, absolute) + page(Action::InWindow, inWindow) + viewer + offAction}};
}

} // namespace Inspector
