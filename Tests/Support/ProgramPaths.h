#pragma once

/// The programs of this build.
extern const char *const editorProgram;
extern const char *const helperProgram;
extern const char *const cmakeProgram;
extern const char *const buildFolder;
extern const char *const editorWithTruePad;
/// To be loaded into the editor: it tells where widgets are.
extern const char *const widgetPlaces;
