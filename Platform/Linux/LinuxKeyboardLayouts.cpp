#include "Platform/Linux/LinuxKeyboardLayouts.h"

#include "Platform/Linux/DesktopLayout.h"

#include <QSocketNotifier>

#include "Platform/Linux/X11Connection.h"

#include <X11/XKBlib.h>
#include <X11/Xutil.h>

namespace Platform
{

namespace
{

QString groupName(Display *display, XkbDescRec *map, int group)
{
    if (::XkbGetNames(display, XkbGroupNamesMask, map) != Success || !map->names->groups[group])
        return {};
    char *text = ::XGetAtomName(display, map->names->groups[group]);
    const QString name = QString::fromUtf8(text);
    ::XFree(text);
    return name;
}

/// Null without a server.
std::shared_ptr<const KeyboardLayoutData> layoutOfServer()
{
    const auto connection = X11Connection::open();
    if (!connection)
        return nullptr;
    Display *display = connection->display;
    XkbStateRec state{};
    XkbDescRec *map = ::XkbGetMap(display, XkbAllClientInfoMask, XkbUseCoreKbd);
    if (!map || ::XkbGetState(display, XkbUseCoreKbd, &state) != Success)
        return nullptr;

    const auto symbol = [&](quint32 key, quint32 modifiers) {
        KeySym found = NoSymbol, unused = NoSymbol;
        quint32 considered = 0;
        ::XkbTranslateKeyCode(map, KeyCode(key), XkbBuildCoreState(modifiers, state.group), &considered,
                              &found);
        if (modifiers & ~considered & LockMask) // then it is the programs that make capitals
            ::XConvertCase(found, &unused, &found);
        return xkb_keysym_t(found);
    };
    // The map names one key for each modifier; others with the same symbol do the same.
    const auto modifiersOfKey = [&](quint32 key) {
        quint32 modifiers = 0;
        for (quint32 other = map->min_key_code; other <= map->max_key_code; ++other)
            modifiers |= symbol(other, 0) == symbol(key, 0) ? map->map->modmap[other] : 0;
        return modifiers;
    };
    const auto layout = std::make_shared<KeyboardLayoutData>(
        layoutOfKeymap({groupName(display, map, state.group), symbol, modifiersOfKey}));
    ::XkbFreeKeyboard(map, 0, True);
    return layout;
}

} // namespace

/// The connection on which the server tells of changes. Nothing is asked on it, since that would take its
/// events.
struct LinuxKeyboardLayouts::Watch {
    std::unique_ptr<X11Connection> connection;
    QSocketNotifier notifier{ConnectionNumber(connection->display), QSocketNotifier::Read};
    int coreKeyboard = 0; ///< the server's number for all keyboards together

    explicit Watch(std::unique_ptr<X11Connection> opened) : connection(std::move(opened))
    {
        Display *display = connection->display;
        XkbDescRec *map = ::XkbGetMap(display, XkbModifierMapMask, XkbUseCoreKbd);
        coreKeyboard = map ? map->device_spec : 0;
        if (map)
            ::XkbFreeKeyboard(map, 0, True);
        constexpr quint32 events = XkbNewKeyboardNotifyMask | XkbMapNotifyMask;
        ::XkbSelectEvents(display, XkbUseCoreKbd, events, events);
        ::XkbSelectEventDetails(display, XkbUseCoreKbd, XkbStateNotify, XkbGroupStateMask, XkbGroupStateMask);
        ::XFlush(display);
    }

    /// When another keyboard is used, only the core keyboard takes its map over. A change of the layout comes
    /// to the others too.
    bool isNewLayout(const XEvent &event) const
    {
        const auto &change = reinterpret_cast<const XkbEvent &>(event).any;
        return event.type >= LASTEvent &&
               (change.xkb_type != XkbNewKeyboardNotify || int(change.device) != coreKeyboard);
    }
};

LinuxKeyboardLayouts::LinuxKeyboardLayouts() : desktop_(DesktopLayout::ofSession([this] { update(); }))
{
    if (auto connection = X11Connection::open()) {
        watch_ = std::make_unique<Watch>(std::move(connection));
        QObject::connect(&watch_->notifier, &QSocketNotifier::activated, [this] { readEvents(); });
    }
    read();
}

LinuxKeyboardLayouts::~LinuxKeyboardLayouts() = default;

void LinuxKeyboardLayouts::read()
{
    current_ = desktop_ ? desktop_->current() : nullptr;
    if (!current_)
        current_ = layoutOfServer();
    if (!current_)
        current_ = layoutOfSystem();
}

void LinuxKeyboardLayouts::readEvents()
{
    const X11Connection &connection = *watch_->connection;
    bool isNewLayout = false;
    while (!connection.isLost && ::XPending(connection.display) > 0) {
        XEvent event;
        ::XNextEvent(connection.display, &event);
        isNewLayout |= watch_->isNewLayout(event);
    }
    watch_->notifier.setEnabled(!connection.isLost);
    if (isNewLayout && !(desktop_ && desktop_->isKnown()))
        update();
}

void LinuxKeyboardLayouts::update()
{
    const auto previous = current_;
    read();
    const bool isSame = previous && current_ ? *previous == *current_ : previous == current_;
    if (!isSame && handler_)
        handler_();
}

} // namespace Platform
