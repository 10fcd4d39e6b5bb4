#pragma once

#include "Editor/Forms/Controls.h"
#include "Programming/Notes/AttributedText.h"

/// All that the preferences window edits, as the values of a form. A colour that is null follows the desktop.
namespace PreferenceValues
{

Forms::Values stored();
Forms::Values defaults();
/// Takes the values, of which those out of range become the default. Answers whether they are on the disk.
bool store(const Forms::Values &changes);

TextStyle noteStyleIn(const Forms::Values &values);
/// The value of "NoteFont".
QVariant fontOf(const TextStyle &style);

} // namespace PreferenceValues
