#pragma once

#include <QString>

#include <optional>

/// What the MIDI system knows a MIDI output or source by.
struct VXMIDIAttributes {
    QString name;
    QString identifier;
    std::optional<qint64> uniqueID; ///< given by the MIDI system when the output is first opened
};
