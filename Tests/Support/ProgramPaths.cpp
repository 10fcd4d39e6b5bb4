#include "Support/ProgramPaths.h"

const char *const editorProgram = EDITOR;
const char *const helperProgram = HELPER;
const char *const cmakeProgram = CMAKE;
const char *const buildFolder = BUILD;
const char *const editorWithTruePad = EDITOR_WITH_PAD;
const char *const widgetPlaces = WIDGET_PLACES;
