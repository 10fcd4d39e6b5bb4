#pragma once

#include <QtGlobal>

#include <string_view>

/// The texts that nothing looks up by a number, but for those of windows. A new text goes into the section of
/// the place that shows it.
inline constexpr std::string_view otherTexts[] = {
    // Blocks
    QT_TRANSLATE_NOOP(
        "Gantrix",
        "The script can't be compiled. Its first line must name the program that runs it, such as #!/bin/sh"),
    QT_TRANSLATE_NOOP("Gantrix", "The script can't be compiled. There is no program \"%@\" to run it."),
    QT_TRANSLATE_NOOP("Gantrix", "+"),
    QT_TRANSLATE_NOOP("Gantrix", "-"),
    QT_TRANSLATE_NOOP("Gantrix", "#"),
    QT_TRANSLATE_NOOP("Gantrix", "÷"),
    QT_TRANSLATE_NOOP("Gantrix", "TestRepeatingBooleanElement"),
    QT_TRANSLATE_NOOP("Gantrix", "TestRepeatingNumberElement"),

    // Devices

    // Virtual devices and driver configurations
};
