#include "Platform/LinuxKeyboardLayouts.h"

#include "Platform/XkbLayout.h"

#include <QSocketNotifier>

#include <X11/XKBlib.h>
#undef None
#undef Bool

namespace Platform
{

/// A connection of the main thread's own, on which the server tells of changes.
struct LinuxKeyboardLayouts::Server {
    Display *display;
    QSocketNotifier notifier;

    explicit Server(Display *opened)
        : display(opened), notifier(ConnectionNumber(opened), QSocketNotifier::Read)
    {
        constexpr quint32 events = XkbNewKeyboardNotifyMask | XkbMapNotifyMask;
        ::XkbSelectEvents(display, XkbUseCoreKbd, events, events);
        ::XkbSelectEventDetails(display, XkbUseCoreKbd, XkbStateNotify, XkbGroupStateMask, XkbGroupStateMask);
        ::XFlush(display);
    }
    ~Server() { ::XCloseDisplay(display); }

    bool hadChanges() const
    {
        const bool hadAny = ::XPending(display) > 0;
        while (::XPending(display) > 0) {
            XEvent event;
            ::XNextEvent(display, &event);
        }
        return hadAny;
    }

    std::shared_ptr<const KeyboardLayoutData> layout() const;
};

std::shared_ptr<const KeyboardLayoutData> LinuxKeyboardLayouts::Server::layout() const
{
    XkbStateRec state{};
    XkbDescRec *map = ::XkbGetMap(display, XkbAllClientInfoMask, XkbUseCoreKbd);
    if (!map || ::XkbGetState(display, XkbUseCoreKbd, &state) != Success)
        return nullptr;

    QString name;
    if (::XkbGetNames(display, XkbGroupNamesMask, map) == Success) {
        char *text = ::XGetAtomName(display, map->names->groups[state.group]);
        name = QString::fromUtf8(text);
        ::XFree(text);
    }
    const auto symbol = [&](quint32 key, quint32 modifiers) {
        KeySym found = NoSymbol;
        quint32 unused = 0;
        ::XkbTranslateKeyCode(map, KeyCode(key), XkbBuildCoreState(modifiers, state.group), &unused, &found);
        return xkb_keysym_t(found);
    };
    const auto modifiersOfKey = [&](quint32 key) { return quint32(map->map->modmap[key]); };
    const auto layout = std::make_shared<KeyboardLayoutData>(layoutOfKeymap({name, symbol, modifiersOfKey}));
    ::XkbFreeKeyboard(map, 0, True);
    return layout;
}

LinuxKeyboardLayouts::LinuxKeyboardLayouts()
{
    if (Display *display = ::XOpenDisplay(nullptr))
        server_ = std::make_unique<Server>(display);
}

LinuxKeyboardLayouts::~LinuxKeyboardLayouts() = default;

std::shared_ptr<const KeyboardLayoutData> LinuxKeyboardLayouts::current()
{
    const auto layout = server_ ? server_->layout() : nullptr;
    return layout ? layout : layoutOfSystem();
}

void LinuxKeyboardLayouts::setChangeHandler(std::function<void()> handler)
{
    if (!server_)
        return;
    QObject::connect(&server_->notifier, &QSocketNotifier::activated, &server_->notifier, [this, handler] {
        if (server_->hadChanges())
            handler();
    });
}

} // namespace Platform
