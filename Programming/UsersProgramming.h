#pragma once

/// Lets devices, undo, the monitor of applications and groups know of the user's programming, on which none
/// of them stands. To be called at the start, before there is any.
void connectUsersProgramming();
