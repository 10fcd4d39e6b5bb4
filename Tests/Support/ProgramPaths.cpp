#include "Support/ProgramPaths.h"

const char *const editorProgram = EDITOR;
const char *const helperProgram = HELPER;
