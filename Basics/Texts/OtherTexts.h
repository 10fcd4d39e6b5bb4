#pragma once

#include <QtGlobal>

#include <string_view>

/// The texts that nothing looks up by a number. A new text goes here, into the section of the place that
/// shows it.
inline constexpr std::string_view otherTexts[] = {
    // Blocks
    QT_TRANSLATE_NOOP(
        "Gantrix",
        "The script can't be compiled. Its first line must name the program that runs it, such as #!/bin/sh"),
    QT_TRANSLATE_NOOP("Gantrix", "The script can't be compiled. There is no program \"%@\" to run it."),
    QT_TRANSLATE_NOOP("Gantrix", "+"), QT_TRANSLATE_NOOP("Gantrix", "-"), QT_TRANSLATE_NOOP("Gantrix", "#"),
    QT_TRANSLATE_NOOP("Gantrix", "÷"), QT_TRANSLATE_NOOP("Gantrix", "TestRepeatingBooleanElement"),
    QT_TRANSLATE_NOOP("Gantrix", "TestRepeatingNumberElement"),

    // Devices

    // Virtual devices and driver configurations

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
    QT_TRANSLATE_NOOP("Gantrix", "Export:"), QT_TRANSLATE_NOOP("Gantrix", "All Items"),
    QT_TRANSLATE_NOOP("Gantrix", "Selected Items"), QT_TRANSLATE_NOOP("Gantrix", "Description:"),
    QT_TRANSLATE_NOOP("Gantrix", "The file \"%@\" could not be written."),

    // Pages and notes
    QT_TRANSLATE_NOOP("Gantrix", "Add Building Block"), QT_TRANSLATE_NOOP("Gantrix", "Enable Page"),
    QT_TRANSLATE_NOOP("Gantrix", "Isolate Selection"), QT_TRANSLATE_NOOP("Gantrix", "Reset Building Blocks"),

    // The palette

    // Inspectors

};
