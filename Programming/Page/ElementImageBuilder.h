#pragma once

#include "Programming/Tree/CorvaneElement.h"
#include "Programming/Wiring/SingleConnection.h"

/// What a block shows of itself: its title lines, icon, colours and connection stubs. The editor makes the
/// picture.
struct ElementImageBuilder {
    const char *backgroundIcon = "";
    QString application = {}; ///< whose own icon is shown instead, where it has one
    BlockColors colors = BlockColors::None;
    QString backgroundPrimaryValue = {};
    QString backgroundSecondaryValue = {};
    QString backgroundTertiaryValue = {};
    std::span<const ConnectionRow> inputs = {};
    std::span<const ConnectionRow> outputs = {};
};
