#pragma once

/// Which of the two programs runs the engine: the editor, or the windowless helper that runs the same
/// programming while the editor is closed and never writes anything of the user's.
enum class ProgramRole { Editor, Helper };

/// Called once at the start, before anything asks.
void setProgramRole(ProgramRole role);
/// The editor, unless it was set.
ProgramRole programRole();
