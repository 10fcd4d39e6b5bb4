#include "Platform/Linux/LinuxKeyCodes.h"

#include "Platform/Desktop.h"

#include <linux/input-event-codes.h>

#include <algorithm>
#include <iterator>

namespace Platform
{

namespace
{

struct Entry {
    quint16 code;
    quint16 linuxCode;
};

/// By virtual key code. Where two keys share one, it is the key that keyboards have today: Print rather than
/// F13.
constexpr Entry keys[] = {
    {0x00, KEY_A},          {0x01, KEY_S},          {0x02, KEY_D},          {0x03, KEY_F},
    {0x04, KEY_H},          {0x05, KEY_G},          {0x06, KEY_Z},          {0x07, KEY_X},
    {0x08, KEY_C},          {0x09, KEY_V},          {0x0A, KEY_102ND},      {0x0B, KEY_B},
    {0x0C, KEY_Q},          {0x0D, KEY_W},          {0x0E, KEY_E},          {0x0F, KEY_R},
    {0x10, KEY_Y},          {0x11, KEY_T},          {0x12, KEY_1},          {0x13, KEY_2},
    {0x14, KEY_3},          {0x15, KEY_4},          {0x16, KEY_6},          {0x17, KEY_5},
    {0x18, KEY_EQUAL},      {0x19, KEY_9},          {0x1A, KEY_7},          {0x1B, KEY_MINUS},
    {0x1C, KEY_8},          {0x1D, KEY_0},          {0x1E, KEY_RIGHTBRACE}, {0x1F, KEY_O},
    {0x20, KEY_U},          {0x21, KEY_LEFTBRACE},  {0x22, KEY_I},          {0x23, KEY_P},
    {0x24, KEY_ENTER},      {0x25, KEY_L},          {0x26, KEY_J},          {0x27, KEY_APOSTROPHE},
    {0x28, KEY_K},          {0x29, KEY_SEMICOLON},  {0x2A, KEY_BACKSLASH},  {0x2B, KEY_COMMA},
    {0x2C, KEY_SLASH},      {0x2D, KEY_N},          {0x2E, KEY_M},          {0x2F, KEY_DOT},
    {0x30, KEY_TAB},        {0x31, KEY_SPACE},      {0x32, KEY_GRAVE},      {0x33, KEY_BACKSPACE},
    {0x35, KEY_ESC},        {0x36, KEY_RIGHTMETA},  {0x37, KEY_LEFTMETA},   {0x38, KEY_LEFTSHIFT},
    {0x39, KEY_CAPSLOCK},   {0x3A, KEY_LEFTALT},    {0x3B, KEY_LEFTCTRL},   {0x3C, KEY_RIGHTSHIFT},
    {0x3D, KEY_RIGHTALT},   {0x3E, KEY_RIGHTCTRL},  {0x40, KEY_F17},        {0x41, KEY_KPDOT},
    {0x43, KEY_KPASTERISK}, {0x45, KEY_KPPLUS},     {0x47, KEY_NUMLOCK},    {0x48, KEY_VOLUMEUP},
    {0x49, KEY_VOLUMEDOWN}, {0x4A, KEY_MUTE},       {0x4B, KEY_KPSLASH},    {0x4C, KEY_KPENTER},
    {0x4E, KEY_KPMINUS},    {0x4F, KEY_F18},        {0x50, KEY_F19},        {0x51, KEY_KPEQUAL},
    {0x52, KEY_KP0},        {0x53, KEY_KP1},        {0x54, KEY_KP2},        {0x55, KEY_KP3},
    {0x56, KEY_KP4},        {0x57, KEY_KP5},        {0x58, KEY_KP6},        {0x59, KEY_KP7},
    {0x5A, KEY_F20},        {0x5B, KEY_KP8},        {0x5C, KEY_KP9},        {0x5D, KEY_YEN},
    {0x5E, KEY_RO},         {0x5F, KEY_KPCOMMA},    {0x60, KEY_F5},         {0x61, KEY_F6},
    {0x62, KEY_F7},         {0x63, KEY_F3},         {0x64, KEY_F8},         {0x65, KEY_F9},
    {0x66, KEY_HANJA},      {0x67, KEY_F11},        {0x68, KEY_HANGEUL},    {0x69, KEY_SYSRQ},
    {0x6A, KEY_F16},        {0x6B, KEY_SCROLLLOCK}, {0x6D, KEY_F10},        {0x6E, KEY_COMPOSE},
    {0x6F, KEY_F12},        {0x71, KEY_PAUSE},      {0x72, KEY_INSERT},     {0x73, KEY_HOME},
    {0x74, KEY_PAGEUP},     {0x75, KEY_DELETE},     {0x76, KEY_F4},         {0x77, KEY_END},
    {0x78, KEY_F2},         {0x79, KEY_PAGEDOWN},   {0x7A, KEY_F1},         {0x7B, KEY_LEFT},
    {0x7C, KEY_RIGHT},      {0x7D, KEY_DOWN},       {0x7E, KEY_UP},         {0x7F, KEY_POWER},
};

/// By usage of the keyboard page, those that have no virtual key code of their own.
constexpr Entry keysByUsage[] = {
    {0x68, KEY_F13},
    {0x69, KEY_F14},
    {0x6A, KEY_F15},
    {0x70, KEY_F21},
    {0x71, KEY_F22},
    {0x72, KEY_F23},
    {0x73, KEY_F24},
    {0x74, KEY_OPEN},
    {0x75, KEY_HELP},
    {0x76, KEY_PROPS},
    {0x77, KEY_FRONT},
    {0x78, KEY_STOP},
    {0x79, KEY_AGAIN},
    {0x7A, KEY_UNDO},
    {0x7B, KEY_CUT},
    {0x7C, KEY_COPY},
    {0x7D, KEY_PASTE},
    {0x7E, KEY_FIND},
    {0x88, KEY_KATAKANAHIRAGANA},
    {0x8A, KEY_HENKAN},
    {0x8B, KEY_MUHENKAN},
    {0x8C, KEY_KPJPCOMMA},
    {0x92, KEY_KATAKANA},
    {0x93, KEY_HIRAGANA},
    {0x94, KEY_ZENKAKUHANKAKU},
    {0xB6, KEY_KPLEFTPAREN},
    {0xB7, KEY_KPRIGHTPAREN},
};

/// By usage of the consumer page. Documents hold 0x173 and 0x174 for the screen's brightness.
constexpr Entry consumerKeys[] = {
    {0x030, KEY_POWER},        {0x031, KEY_RESTART},
    {0x032, KEY_SLEEP},        {0x040, KEY_MENU},
    {0x06F, KEY_BRIGHTNESSUP}, {0x070, KEY_BRIGHTNESSDOWN},
    {0x08C, KEY_VENDOR},       {0x095, KEY_HELP},
    {0x09C, KEY_CHANNELUP},    {0x09D, KEY_CHANNELDOWN},
    {0x0B0, KEY_PLAY},         {0x0B1, KEY_PAUSE},
    {0x0B2, KEY_RECORD},       {0x0B3, KEY_FASTFORWARD},
    {0x0B4, KEY_REWIND},       {0x0B5, KEY_NEXTSONG},
    {0x0B6, KEY_PREVIOUSSONG}, {0x0B7, KEY_STOPCD},
    {0x0B8, KEY_EJECTCD},      {0x0B9, KEY_SHUFFLE},
    {0x0CD, KEY_PLAYPAUSE},    {0x0CF, KEY_VOICECOMMAND},
    {0x0E2, KEY_MUTE},         {0x0E5, KEY_BASSBOOST},
    {0x0E9, KEY_VOLUMEUP},     {0x0EA, KEY_VOLUMEDOWN},
    {0x173, KEY_BRIGHTNESSUP}, {0x174, KEY_BRIGHTNESSDOWN},
    {0x183, KEY_CONFIG},       {0x184, KEY_WORDPROCESSOR},
    {0x185, KEY_EDITOR},       {0x186, KEY_SPREADSHEET},
    {0x18A, KEY_MAIL},         {0x18D, KEY_ADDRESSBOOK},
    {0x18E, KEY_CALENDAR},     {0x192, KEY_CALC},
    {0x194, KEY_FILE},         {0x196, KEY_WWW},
    {0x19E, KEY_COFFEE},       {0x1A6, KEY_HELP},
    {0x1B6, KEY_IMAGES},       {0x1B7, KEY_AUDIO},
    {0x1B8, KEY_VIDEO},        {0x201, KEY_NEW},
    {0x202, KEY_OPEN},         {0x203, KEY_CLOSE},
    {0x204, KEY_EXIT},         {0x207, KEY_SAVE},
    {0x208, KEY_PRINT},        {0x21A, KEY_UNDO},
    {0x21B, KEY_COPY},         {0x21C, KEY_CUT},
    {0x21D, KEY_PASTE},        {0x21F, KEY_FIND},
    {0x221, KEY_SEARCH},       {0x222, KEY_GOTO},
    {0x223, KEY_HOMEPAGE},     {0x224, KEY_BACK},
    {0x225, KEY_FORWARD},      {0x226, KEY_STOP},
    {0x227, KEY_REFRESH},      {0x22A, KEY_BOOKMARKS},
    {0x22D, KEY_ZOOMIN},       {0x22E, KEY_ZOOMOUT},
    {0x233, KEY_SCROLLUP},     {0x234, KEY_SCROLLDOWN},
    {0x279, KEY_REDO},         {0x289, KEY_REPLY},
    {0x28B, KEY_FORWARDMAIL},  {0x28C, KEY_SEND},
};

template <size_t size>
quint16 find(const Entry (&entries)[size], quint16 code)
{
    const auto *found = std::ranges::lower_bound(entries, code, {}, &Entry::code);
    return found != std::end(entries) && found->code == code ? found->linuxCode : 0;
}

static_assert(std::ranges::is_sorted(keys, {}, &Entry::code));
static_assert(std::ranges::is_sorted(keysByUsage, {}, &Entry::code));
static_assert(std::ranges::is_sorted(consumerKeys, {}, &Entry::code));

} // namespace

quint16 linuxKeyCode(quint16 virtualKeyCode)
{
    return virtualKeyCode < KeyEvent::byUsage ? find(keys, virtualKeyCode)
                                              : find(keysByUsage, virtualKeyCode - KeyEvent::byUsage);
}

quint16 linuxConsumerKeyCode(quint16 usage) { return find(consumerKeys, usage); }

quint16 linuxButtonCode(int button) { return button >= 0 && button < 16 ? quint16(BTN_MOUSE + button) : 0; }

std::vector<quint16> linuxKeyCodes()
{
    std::vector<quint16> codes;
    std::ranges::transform(keys, std::back_inserter(codes), &Entry::linuxCode);
    std::ranges::transform(keysByUsage, std::back_inserter(codes), &Entry::linuxCode);
    std::ranges::transform(consumerKeys, std::back_inserter(codes), &Entry::linuxCode);
    return codes;
}

} // namespace Platform
