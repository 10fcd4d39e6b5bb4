#pragma once

#include <QtGlobal>

#include <string_view>

/// The texts that nothing looks up by a number. A new text goes here, into the section of the place that
/// shows it.
inline constexpr std::string_view otherTexts[] = {
    // Blocks

    // Devices

    // Virtual devices and driver configurations

    // Menus
    QT_TRANSLATE_NOOP("Gantrix", "File"),

    // Start, quit and the main window

    // The outline and the panes

    // Pages and notes

    // The palette

    // Inspectors

};
