#pragma once

#include <QtGlobal>

#include <string_view>

/// The texts that only windows show, and that nothing looks up by a number. A new one goes into the section
/// of the place that shows it.
inline constexpr std::string_view windowTexts[] = {
    // Menus
    QT_TRANSLATE_NOOP("Gantrix", "File"), QT_TRANSLATE_NOOP("Gantrix", "Edit"),
    QT_TRANSLATE_NOOP("Gantrix", "View"), QT_TRANSLATE_NOOP("Gantrix", "Tools"),
    QT_TRANSLATE_NOOP("Gantrix", "Help"), QT_TRANSLATE_NOOP("Gantrix", "Quit"),
    QT_TRANSLATE_NOOP("Gantrix", "Undo"), QT_TRANSLATE_NOOP("Gantrix", "Redo"),
    QT_TRANSLATE_NOOP("Gantrix", "About Gantrix"), QT_TRANSLATE_NOOP("Gantrix", "Cut"),
    QT_TRANSLATE_NOOP("Gantrix", "Copy"), QT_TRANSLATE_NOOP("Gantrix", "Duplicate"),
    QT_TRANSLATE_NOOP("Gantrix", "Select All"), QT_TRANSLATE_NOOP("Gantrix", "Deselect All"),
    QT_TRANSLATE_NOOP("Gantrix", "Export…"), QT_TRANSLATE_NOOP("Gantrix", "New Group"),
    QT_TRANSLATE_NOOP("Gantrix", "New Page"),

    // Start, quit and the main window
    QT_TRANSLATE_NOOP("Gantrix", "Your changes could not be saved."),
    QT_TRANSLATE_NOOP("Gantrix", "The device types could not be written."),
    QT_TRANSLATE_NOOP("Gantrix", "The settings could not be written to %@."),
    QT_TRANSLATE_NOOP("Gantrix", "More"),

    // The outline and the panes
    QT_TRANSLATE_NOOP("Gantrix", "Programming"), QT_TRANSLATE_NOOP("Gantrix", "Category"),
    QT_TRANSLATE_NOOP("Gantrix", "Actions"), QT_TRANSLATE_NOOP("Gantrix", "Gantrix Data"),
    QT_TRANSLATE_NOOP("Gantrix", "All Items"), QT_TRANSLATE_NOOP("Gantrix", "Selected Items"),
    QT_TRANSLATE_NOOP("Gantrix", "The file \"%@\" could not be written."),

    // Pages and notes
    QT_TRANSLATE_NOOP("Gantrix", "Add Building Block"), QT_TRANSLATE_NOOP("Gantrix", "Enable Page"),
    QT_TRANSLATE_NOOP("Gantrix", "Isolate Selection"), QT_TRANSLATE_NOOP("Gantrix", "Reset Building Blocks"),

    // The palette
    QT_TRANSLATE_NOOP("Gantrix", "Palette"), QT_TRANSLATE_NOOP("Gantrix", "New Palette Window"),
    QT_TRANSLATE_NOOP("Gantrix", "Sources"), QT_TRANSLATE_NOOP("Gantrix", "Outputs"),
    QT_TRANSLATE_NOOP("Gantrix", "Building Blocks"), QT_TRANSLATE_NOOP("Gantrix", "Controls"),
    QT_TRANSLATE_NOOP("Gantrix", "Description"), QT_TRANSLATE_NOOP("Gantrix", "Devices Unavailable…"),
    QT_TRANSLATE_NOOP("Gantrix", "Gantrix cannot use all devices"),

    // Inspectors
    QT_TRANSLATE_NOOP("Gantrix", "Input"), QT_TRANSLATE_NOOP("Gantrix", "Add"),
    QT_TRANSLATE_NOOP("Gantrix", "Remove"), QT_TRANSLATE_NOOP("Gantrix", "Gantrix Help"),
    QT_TRANSLATE_NOOP("Gantrix", "Lock"), QT_TRANSLATE_NOOP("Gantrix", "Tabs"),
    QT_TRANSLATE_NOOP("Gantrix", "Inspector"), QT_TRANSLATE_NOOP("Gantrix", "Panel"),
    QT_TRANSLATE_NOOP("Gantrix", " Has"), QT_TRANSLATE_NOOP("Gantrix", "s Have"),
    QT_TRANSLATE_NOOP("Gantrix", "Center"), QT_TRANSLATE_NOOP("Gantrix", "Justify"),
    QT_TRANSLATE_NOOP("Gantrix", "Align Left"), QT_TRANSLATE_NOOP("Gantrix", "Align Right"),
    QT_TRANSLATE_NOOP("Gantrix", "Background Color"), QT_TRANSLATE_NOOP("Gantrix", "Font…"),
    QT_TRANSLATE_NOOP("Gantrix", "Color…"), QT_TRANSLATE_NOOP("Gantrix", "Visible"),
    QT_TRANSLATE_NOOP("Gantrix", "Leader Line"), QT_TRANSLATE_NOOP("Gantrix", "Custom Background"),
    QT_TRANSLATE_NOOP("Gantrix", "s"), QT_TRANSLATE_NOOP("Gantrix", "turns OFF"),
    QT_TRANSLATE_NOOP("Gantrix", "All Devices"), QT_TRANSLATE_NOOP("Gantrix", "Device %@"),
    QT_TRANSLATE_NOOP(
        "Gantrix",
        "The left, right and middle buttons are held down only by the helper, not while this editor runs."),
    QT_TRANSLATE_NOOP("Gantrix", "Use a Constant"), QT_TRANSLATE_NOOP("Gantrix", "Constant"),
    QT_TRANSLATE_NOOP("Gantrix", "RESET Input"), QT_TRANSLATE_NOOP("Gantrix", "Gate OFF"),
    QT_TRANSLATE_NOOP("Gantrix", "Hold Value"), QT_TRANSLATE_NOOP("Gantrix", "Change Value"),
    QT_TRANSLATE_NOOP("Gantrix", "Name"), QT_TRANSLATE_NOOP("Gantrix", "Slower"),
    QT_TRANSLATE_NOOP("Gantrix", "Faster"), QT_TRANSLATE_NOOP("Gantrix", "Duration"),
    QT_TRANSLATE_NOOP("Gantrix", "OFF Action"), QT_TRANSLATE_NOOP("Gantrix", "Cancel Delay"),
    QT_TRANSLATE_NOOP("Gantrix", "Continue Delay"), QT_TRANSLATE_NOOP("Gantrix", "Trigger"),
    QT_TRANSLATE_NOOP("Gantrix", "OFF to ON Change"), QT_TRANSLATE_NOOP("Gantrix", "Any ON Update"),
    QT_TRANSLATE_NOOP("Gantrix", "/ sec"), QT_TRANSLATE_NOOP("Gantrix", "Report New Values Only"),
    QT_TRANSLATE_NOOP("Gantrix", "Unit"), QT_TRANSLATE_NOOP("Gantrix", "repeats / second"),
    QT_TRANSLATE_NOOP("Gantrix", "seconds / repeat"), QT_TRANSLATE_NOOP("Gantrix", "Turn ON"),
    QT_TRANSLATE_NOOP("Gantrix", "Time Interval"), QT_TRANSLATE_NOOP("Gantrix", "Turn OFF"),
    QT_TRANSLATE_NOOP("Gantrix", "Immediately"), QT_TRANSLATE_NOOP("Gantrix", "By the Input"),
    QT_TRANSLATE_NOOP("Gantrix", "When the input"), QT_TRANSLATE_NOOP("Gantrix", "Inputs"),
    QT_TRANSLATE_NOOP("Gantrix", "Divisor Input"), QT_TRANSLATE_NOOP("Gantrix", "Rounding"),
    QT_TRANSLATE_NOOP("Gantrix", "Nearest"), QT_TRANSLATE_NOOP("Gantrix", "Negative Input"),
    QT_TRANSLATE_NOOP("Gantrix", "Sign"), QT_TRANSLATE_NOOP("Gantrix", "Of the Dividend"),
    QT_TRANSLATE_NOOP("Gantrix", "Of the Divisor"), QT_TRANSLATE_NOOP("Gantrix", "Operator"),
    QT_TRANSLATE_NOOP("Gantrix", "Greater Than"), QT_TRANSLATE_NOOP("Gantrix", "Greater Than or Equal To"),
    QT_TRANSLATE_NOOP("Gantrix", "Equal To"), QT_TRANSLATE_NOOP("Gantrix", "Less Than or Equal To"),
    QT_TRANSLATE_NOOP("Gantrix", "Less Than"), QT_TRANSLATE_NOOP("Gantrix", "Minimum"),
    QT_TRANSLATE_NOOP("Gantrix", "Maximum"), QT_TRANSLATE_NOOP("Gantrix", "Ignore Zero Input"),
    QT_TRANSLATE_NOOP("Gantrix", "Ignore Large Changes"), QT_TRANSLATE_NOOP("Gantrix", "Large Change"),
    QT_TRANSLATE_NOOP("Gantrix", "ON Value"), QT_TRANSLATE_NOOP("Gantrix", "OFF Value"),
    QT_TRANSLATE_NOOP("Gantrix", "Increment"), QT_TRANSLATE_NOOP("Gantrix", "Initial Value"),
    QT_TRANSLATE_NOOP("Gantrix", "At Limit"), QT_TRANSLATE_NOOP("Gantrix", "Remain"),
    QT_TRANSLATE_NOOP("Gantrix", "Reset"), QT_TRANSLATE_NOOP("Gantrix", "Roll Over"),
    QT_TRANSLATE_NOOP("Gantrix", "New Number"), QT_TRANSLATE_NOOP("Gantrix", "Prevent Repeated Values"),
    QT_TRANSLATE_NOOP("Gantrix", "Delta"),
    QT_TRANSLATE_NOOP("Gantrix", "The output will strobe once each time the input changes by this amount"),
    QT_TRANSLATE_NOOP("Gantrix", "Exchanges"), QT_TRANSLATE_NOOP("Gantrix", "Reset Value"),
    QT_TRANSLATE_NOOP("Gantrix", "Value"), QT_TRANSLATE_NOOP("Gantrix", "ON Text"),
    QT_TRANSLATE_NOOP("Gantrix", "OFF Text"), QT_TRANSLATE_NOOP("Gantrix", "Speed"),
    QT_TRANSLATE_NOOP("Gantrix", "As Fast as Possible"), QT_TRANSLATE_NOOP("Gantrix", "Limited"),
    QT_TRANSLATE_NOOP("Gantrix", "Characters"), QT_TRANSLATE_NOOP("Gantrix", "ON Action"),
    QT_TRANSLATE_NOOP("Gantrix", "Action"), QT_TRANSLATE_NOOP("Gantrix", "Wheel"),
    QT_TRANSLATE_NOOP("Gantrix", "Direction"), QT_TRANSLATE_NOOP("Gantrix", "Distance"),
    QT_TRANSLATE_NOOP("Gantrix", "ON Sound"), QT_TRANSLATE_NOOP("Gantrix", "OFF Sound"),
    QT_TRANSLATE_NOOP("Gantrix", "Visibility"), QT_TRANSLATE_NOOP("Gantrix", "All Pages"),
    QT_TRANSLATE_NOOP("Gantrix", "This Group"), QT_TRANSLATE_NOOP("Gantrix", "This Page"),
    QT_TRANSLATE_NOOP("Gantrix", "Item"), QT_TRANSLATE_NOOP("Gantrix", "Reset Before Enabling"),
    QT_TRANSLATE_NOOP("Gantrix", "Reset Before Disabling"), QT_TRANSLATE_NOOP("Gantrix", "Reset Now"),
    QT_TRANSLATE_NOOP("Gantrix", "Activate Only One Item"),
    QT_TRANSLATE_NOOP("Gantrix", "Depend on Applications"), QT_TRANSLATE_NOOP("Gantrix", "Apply To"),
    QT_TRANSLATE_NOOP("Gantrix", "%@:"), QT_TRANSLATE_NOOP("Gantrix", "New Inspector Window"),
    QT_TRANSLATE_NOOP("Gantrix", "Quick Help"),

    // Live events
    QT_TRANSLATE_NOOP("Gantrix", "Live Events"), QT_TRANSLATE_NOOP("Gantrix", "Watch These Devices"),
    QT_TRANSLATE_NOOP("Gantrix", "Ignore Common Mouse Activity"),
    // Keys in inspectors
    QT_TRANSLATE_NOOP("Gantrix", "Key"), QT_TRANSLATE_NOOP("Gantrix", "Keys"),
    QT_TRANSLATE_NOOP("Gantrix", "ON Keys"), QT_TRANSLATE_NOOP("Gantrix", "OFF Keys"),
    QT_TRANSLATE_NOOP("Gantrix", "Capture %@"), QT_TRANSLATE_NOOP("Gantrix", "Clear %@"),
    QT_TRANSLATE_NOOP("Gantrix", "Press %@"), QT_TRANSLATE_NOOP("Gantrix", "Release %@"),
    QT_TRANSLATE_NOOP("Gantrix", "Shift"), QT_TRANSLATE_NOOP("Gantrix", "Ctrl"),
    QT_TRANSLATE_NOOP("Gantrix", "Alt"), QT_TRANSLATE_NOOP("Gantrix", "Super"),
    QT_TRANSLATE_NOOP("Gantrix", "Behavior"), QT_TRANSLATE_NOOP("Gantrix", "Press and Hold"),
    QT_TRANSLATE_NOOP("Gantrix", "One-Shot"),

    // Alerts and rescued work

    // Device inspectors and the Live panel

    // Number inspectors
    QT_TRANSLATE_NOOP("Gantrix", "Lower Limit"), QT_TRANSLATE_NOOP("Gantrix", "Upper Limit"),
    QT_TRANSLATE_NOOP("Gantrix", "Click Start to measure the axis as you move it."),
    QT_TRANSLATE_NOOP("Gantrix", "Let the axis rest in its center position, then click Set Center."),
    QT_TRANSLATE_NOOP("Gantrix", "Move the axis all the way to both of its ends, then click Set Range."),
    QT_TRANSLATE_NOOP("Gantrix", "The axis moved from %ld to %ld. Click Save to use these values."),
    QT_TRANSLATE_NOOP("Gantrix", "Limits"), QT_TRANSLATE_NOOP("Gantrix", "Lowest Input"),
    QT_TRANSLATE_NOOP("Gantrix", "Highest Input"), QT_TRANSLATE_NOOP("Gantrix", "Lowest Output"),
    QT_TRANSLATE_NOOP("Gantrix", "Highest Output"), QT_TRANSLATE_NOOP("Gantrix", "Use a Center Position"),
    QT_TRANSLATE_NOOP("Gantrix", "Use a Deadband"), QT_TRANSLATE_NOOP("Gantrix", "Deadband"),
    QT_TRANSLATE_NOOP("Gantrix", "Calibrate"), QT_TRANSLATE_NOOP("Gantrix", "Groups"),
    QT_TRANSLATE_NOOP("Gantrix", "Stay ON While the Input Is ON"),

    // Desktop inspectors
    QT_TRANSLATE_NOOP("Gantrix",
                      "Under Wayland no program is told where the windows are, so the cursor will not move."),
    QT_TRANSLATE_NOOP("Gantrix",
                      "Under Wayland no program is told where the cursor is, so it cannot return."),
    QT_TRANSLATE_NOOP("Gantrix", "pixels"), QT_TRANSLATE_NOOP("Gantrix", "Type"),
    QT_TRANSLATE_NOOP("Gantrix", "Relative Movement"), QT_TRANSLATE_NOOP("Gantrix", "Screen Position"),
    QT_TRANSLATE_NOOP("Gantrix", "Window Position"), QT_TRANSLATE_NOOP("Gantrix", "Horizontal"),
    QT_TRANSLATE_NOOP("Gantrix", "Vertical"), QT_TRANSLATE_NOOP("Gantrix", "Left Edge"),
    QT_TRANSLATE_NOOP("Gantrix", "Right Edge"), QT_TRANSLATE_NOOP("Gantrix", "Top Edge"),
    QT_TRANSLATE_NOOP("Gantrix", "Bottom Edge"), QT_TRANSLATE_NOOP("Gantrix", "Corner"),
    QT_TRANSLATE_NOOP("Gantrix", "Top Left"), QT_TRANSLATE_NOOP("Gantrix", "Top Right"),
    QT_TRANSLATE_NOOP("Gantrix", "Bottom Left"), QT_TRANSLATE_NOOP("Gantrix", "Bottom Right"),
    QT_TRANSLATE_NOOP("Gantrix", "Window"), QT_TRANSLATE_NOOP("Gantrix", "In Front"),
    QT_TRANSLATE_NOOP("Gantrix", "With a Name"), QT_TRANSLATE_NOOP("Gantrix", "Window Name"),
    QT_TRANSLATE_NOOP("Gantrix", "Return Cursor"), QT_TRANSLATE_NOOP("Gantrix", "Applications"),
    QT_TRANSLATE_NOOP("Gantrix", "Search"), QT_TRANSLATE_NOOP("Gantrix", "\"%@\" is no program."),
    QT_TRANSLATE_NOOP("Gantrix", "Choose"), QT_TRANSLATE_NOOP("Gantrix", "Browse…"),
    QT_TRANSLATE_NOOP("Gantrix", "Installed Applications"), QT_TRANSLATE_NOOP("Gantrix", "Path"),
    QT_TRANSLATE_NOOP("Gantrix", "Select…"), QT_TRANSLATE_NOOP("Gantrix", "Select File…"),
    QT_TRANSLATE_NOOP("Gantrix", "Select Folder…"), QT_TRANSLATE_NOOP("Gantrix", "Update Status"),
    QT_TRANSLATE_NOOP("Gantrix", "Status"), QT_TRANSLATE_NOOP("Gantrix", "Absolute"),
    QT_TRANSLATE_NOOP("Gantrix", "Relative to Home"), QT_TRANSLATE_NOOP("Gantrix", "Open With"),
    QT_TRANSLATE_NOOP("Gantrix", "Script"), QT_TRANSLATE_NOOP("Gantrix", "Location"),
    QT_TRANSLATE_NOOP("Gantrix", "In a File"), QT_TRANSLATE_NOOP("Gantrix", "In the Block"),
    QT_TRANSLATE_NOOP("Gantrix", "The first line names the program that runs the script, such as #!/bin/sh"),
    QT_TRANSLATE_NOOP("Gantrix", "Prepare at Startup"),
    QT_TRANSLATE_NOOP("Gantrix", "Allow User Interaction"),
    QT_TRANSLATE_NOOP("Gantrix", "A script may always show windows of its own"),
    QT_TRANSLATE_NOOP("Gantrix", "Use an Initial Value"), QT_TRANSLATE_NOOP("Gantrix", "While Running"),
    QT_TRANSLATE_NOOP("Gantrix", "No Value"), QT_TRANSLATE_NOOP("Gantrix", "Result"),
    QT_TRANSLATE_NOOP("Gantrix", "Until the script has run, only its first line is checked."),
    QT_TRANSLATE_NOOP("Gantrix", "Refresh"), QT_TRANSLATE_NOOP("Gantrix", "Address"),
    QT_TRANSLATE_NOOP("Gantrix", "https://www.example.com"), QT_TRANSLATE_NOOP("Gantrix", "Processes"),
    QT_TRANSLATE_NOOP("Gantrix", "Hold Shift for programs without a window"),
    QT_TRANSLATE_NOOP("Gantrix", "Any of These"), QT_TRANSLATE_NOOP("Gantrix", "All of These"),
    QT_TRANSLATE_NOOP("Gantrix", "Require"),
    QT_TRANSLATE_NOOP("Gantrix", "Under Wayland no program is told which application is in front. Only "
                                 "\"Running\" and \"Not Running\" can be relied on."),

    // Device types
    QT_TRANSLATE_NOOP("Gantrix", "Device Types"), QT_TRANSLATE_NOOP("Gantrix", "Copy Identifier"),
    QT_TRANSLATE_NOOP("Gantrix", "Devices are listed here once they have been connected."),

    // Virtual device panes

    // Configuration panes

    // Import and examples
    QT_TRANSLATE_NOOP("Gantrix", "Import…"), QT_TRANSLATE_NOOP("Gantrix", "Gantrix Web Site"),
    QT_TRANSLATE_NOOP("Gantrix", "User Forum"), QT_TRANSLATE_NOOP("Gantrix", "Acknowledgements"),
    QT_TRANSLATE_NOOP("Gantrix", "No application was found to open this:"),

    // Output and activity
    QT_TRANSLATE_NOOP("Gantrix", "Simulated"), QT_TRANSLATE_NOOP("Gantrix", "No Device"),
    QT_TRANSLATE_NOOP("Gantrix", "Array Events"),
    QT_TRANSLATE_NOOP("Gantrix", "Also show the events of array elements"),
    QT_TRANSLATE_NOOP("Gantrix", "Choose a device and use it. Each line shows the number of a control, its "
                                 "usage page and usage, and its value."),
    QT_TRANSLATE_NOOP("Gantrix", "Device Activity"),

    // Preferences
    QT_TRANSLATE_NOOP("Gantrix", "Preferences"), QT_TRANSLATE_NOOP("Gantrix", "Restore Defaults"),
    QT_TRANSLATE_NOOP("Gantrix", "General"), QT_TRANSLATE_NOOP("Gantrix", "Helper"),
    QT_TRANSLATE_NOOP("Gantrix", "Keyboards"), QT_TRANSLATE_NOOP("Gantrix", "Notes"),
    QT_TRANSLATE_NOOP("Gantrix", "Tooltips"), QT_TRANSLATE_NOOP("Gantrix", "Pages"),
    QT_TRANSLATE_NOOP("Gantrix", "Snap to Grid"), QT_TRANSLATE_NOOP("Gantrix", "Horizontal Spacing"),
    QT_TRANSLATE_NOOP("Gantrix", "Vertical Spacing"), QT_TRANSLATE_NOOP("Gantrix", "points"),
    QT_TRANSLATE_NOOP("Gantrix", "Major Gridlines"), QT_TRANSLATE_NOOP("Gantrix", "Minor Gridlines"),
    QT_TRANSLATE_NOOP("Gantrix", "Enabled Pages"), QT_TRANSLATE_NOOP("Gantrix", "Disabled Pages"),
    QT_TRANSLATE_NOOP("Gantrix", "Windows"),
    QT_TRANSLATE_NOOP("Gantrix", "Hide Utility Windows While Gantrix Is Not Active"),
    QT_TRANSLATE_NOOP("Gantrix", "Clear the Output Window Automatically"),
    QT_TRANSLATE_NOOP("Gantrix", "Clear After"),
    QT_TRANSLATE_NOOP("Gantrix", "Check for Updates Automatically"), QT_TRANSLATE_NOOP("Gantrix", "Check"),
    QT_TRANSLATE_NOOP("Gantrix", "Daily"), QT_TRANSLATE_NOOP("Gantrix", "Weekly"),
    QT_TRANSLATE_NOOP("Gantrix", "Monthly"), QT_TRANSLATE_NOOP("Gantrix", "Last Check"),
    QT_TRANSLATE_NOOP("Gantrix", "Bold"), QT_TRANSLATE_NOOP("Gantrix", "Italic"),
    QT_TRANSLATE_NOOP("Gantrix", "Font"), QT_TRANSLATE_NOOP("Gantrix", "Text Color"),
    QT_TRANSLATE_NOOP("Gantrix", "Alignment"), QT_TRANSLATE_NOOP("Gantrix", "Background"),
    QT_TRANSLATE_NOOP("Gantrix", "Transparent"), QT_TRANSLATE_NOOP("Gantrix", "Opaque"),
    QT_TRANSLATE_NOOP("Gantrix", "Opacity"), QT_TRANSLATE_NOOP("Gantrix", "%"),
    QT_TRANSLATE_NOOP("Gantrix", "Sample Note"),
    QT_TRANSLATE_NOOP(
        "Gantrix",
        "New notes begin in this style. The background is that of all notes without a color of their own."),
    QT_TRANSLATE_NOOP("Gantrix", "Enable the Helper"),
    QT_TRANSLATE_NOOP("Gantrix",
                      "The helper runs your programming while this editor is closed. When it is not enabled, "
                      "it does not start as you log in; Start Helper in the Tools menu still starts it."),
    QT_TRANSLATE_NOOP(
        "Gantrix",
        "Choose the picture that looks like your keyboard. The Keystrokes Palette shows its keys."),
    QT_TRANSLATE_NOOP("Gantrix", "ANSI"), QT_TRANSLATE_NOOP("Gantrix", "ISO"),
    QT_TRANSLATE_NOOP("Gantrix", "JIS"), QT_TRANSLATE_NOOP("Gantrix", "%@ Keyboard"),
    QT_TRANSLATE_NOOP("Gantrix", "Show the Block's Type"),
    QT_TRANSLATE_NOOP("Gantrix", "Show the Block's Settings"),
    QT_TRANSLATE_NOOP("Gantrix", "Show the Block's Note"), QT_TRANSLATE_NOOP("Gantrix", "Connections"),
    QT_TRANSLATE_NOOP("Gantrix", "Show the Connection's Type"),
    QT_TRANSLATE_NOOP("Gantrix", "Show the Connection's Usage"),
    QT_TRANSLATE_NOOP("Gantrix", "Interface Elements"), QT_TRANSLATE_NOOP("Gantrix", "Show Tooltips"),
    QT_TRANSLATE_NOOP("Gantrix", "Hide Tooltips"),
    QT_TRANSLATE_NOOP("Gantrix", "Tooltips of buttons, fields and other controls"),
    QT_TRANSLATE_NOOP("Gantrix", "Preferences…"),

    // Keystrokes and screenshots
    QT_TRANSLATE_NOOP("Gantrix", "Screenshot"), QT_TRANSLATE_NOOP("Gantrix", "Actual Size"),
    QT_TRANSLATE_NOOP("Gantrix", "Location"), QT_TRANSLATE_NOOP("Gantrix", "Size"),
    QT_TRANSLATE_NOOP("Gantrix", "Icon Color"), QT_TRANSLATE_NOOP("Gantrix", "Zoom"),
    QT_TRANSLATE_NOOP("Gantrix", "Open Screenshot…"), QT_TRANSLATE_NOOP("Gantrix", "Images"),

    // Driver

    // Updates

    // Report
};
