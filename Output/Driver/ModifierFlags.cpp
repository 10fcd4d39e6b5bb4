#include "Output/Driver/ModifierFlags.h"

namespace
{

struct ModifierKey {
    quint16 keyCode;
    ModifierFlags flag;
};
constexpr ModifierKey modifierKeys[] = {
    {0x3B, 0x1},    // left control
    {0x38, 0x2},    // left shift
    {0x3A, 0x20},   // left option
    {0x37, 0x8},    // left command
    {0x3E, 0x2000}, // right control
    {0x3C, 0x4},    // right shift
    {0x3D, 0x40},   // right option
    {0x36, 0x10},   // right command
};

struct ModifierKind {
    ModifierFlags flag;
    ModifierFlags keys;
};
constexpr ModifierKind modifierKinds[] = {
    {0x20000, 0x06},   // shift
    {0x40000, 0x2001}, // control
    {0x80000, 0x60},   // option
    {0x100000, 0x18},  // command
};

} // namespace

ModifierFlags flagOfModifierKey(quint16 virtualKeyCode)
{
    for (const ModifierKey &key : modifierKeys) {
        if (key.keyCode == virtualKeyCode)
            return key.flag;
    }
    return 0;
}

ModifierFlags flagsAfterKey(ModifierFlags flags, quint16 virtualKeyCode, bool isPress)
{
    const ModifierFlags flag = flagOfModifierKey(virtualKeyCode);
    flags = isPress ? flags | flag : flags & ~flag;
    for (const ModifierKind &kind : modifierKinds)
        flags = flags & kind.keys ? flags | kind.flag : flags & ~kind.flag;
    return flags;
}
