#include "Basics/ProgramRole.h"

namespace
{
ProgramRole current = ProgramRole::Editor;
}

void setProgramRole(ProgramRole role) { current = role; }

ProgramRole programRole() { return current; }
