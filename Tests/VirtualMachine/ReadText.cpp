// Has a window with the keyboard, and tells each line that is typed there, where the pointer goes, and which
// buttons go down and up. A turn of the wheel is one, too.

#include <xkbcommon/xkbcommon-compose.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <cstdio>
#include <string>

int main()
{
    Display *display = ::XOpenDisplay(nullptr);
    xkb_context *context = ::xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    xkb_compose_table *table =
        ::xkb_compose_table_new_from_locale(context, "en_US.UTF-8", XKB_COMPOSE_COMPILE_NO_FLAGS);
    if (!display || !table)
        return 1;
    xkb_compose_state *composed = ::xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS);

    const Window window =
        ::XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 10000, 10000, 0, 0, 0);
    ::XSelectInput(display, window,
                   KeyPressMask | ButtonPressMask | ButtonReleaseMask | PointerMotionMask |
                       StructureNotifyMask);
    ::XMapWindow(display, window);

    std::string line;
    for (XEvent event;;) {
        ::XNextEvent(display, &event);
        if (event.type == MapNotify) {
            ::XSetInputFocus(display, window, RevertToParent, CurrentTime);
        } else if (event.type == MappingNotify) {
            ::XRefreshKeyboardMapping(&event.xmapping);
        } else if (event.type == MotionNotify) {
            std::printf("Pointer at %d, %d\n", event.xmotion.x, event.xmotion.y);
            std::fflush(stdout);
        } else if (event.type == ButtonPress) {
            std::printf("Button %u\n", event.xbutton.button);
            std::fflush(stdout);
        } else if (event.type == ButtonRelease) {
            std::printf("Button %u is up\n", event.xbutton.button);
            std::fflush(stdout);
        } else if (event.type == KeyPress) {
            KeySym symbol = NoSymbol;
            ::XLookupString(&event.xkey, nullptr, 0, &symbol, nullptr);
            if (::xkb_compose_state_feed(composed, xkb_keysym_t(symbol)) == XKB_COMPOSE_FEED_IGNORED)
                continue; // a modifier
            char text[64] = {};
            const auto status = ::xkb_compose_state_get_status(composed);
            if (status == XKB_COMPOSE_COMPOSED)
                ::xkb_compose_state_get_utf8(composed, text, sizeof(text));
            else if (status == XKB_COMPOSE_NOTHING)
                ::xkb_keysym_to_utf8(xkb_keysym_t(symbol), text, sizeof(text));
            if (*text != '\r') {
                line += text;
                continue;
            }
            std::printf("Typed: %s\n", line.c_str());
            std::fflush(stdout);
            line.clear();
        }
    }
}
