#pragma once

#include "Editor/Forms/Controls.h"

/// The sounds that a Beep block can play. The installed ones are searched for once, in the background.
namespace SoundMenu
{

std::vector<Forms::Choice> choices(const Forms::Values &);
/// A sound that lay elsewhere, or that an older document only names, is found by its name.
QVariant itemFor(const QVariant &url);
void play(const QVariant &url);

} // namespace SoundMenu
