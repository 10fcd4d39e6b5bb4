#include "Kit/WindowAdditions.h"

#include <QDataStream>
#include <QGuiApplication>
#include <QRegion>
#include <QScreen>
#include <QShortcut>
#include <QUuid>
#include <QWidget>
#include <QWindow>

#include <xcb/xcb.h>

/// Nobody knows the frame before the window manager has made it, so this is what the lowest ones take.
static constexpr int titleBar = 24;

/// What `QWidget::saveGeometry` begins with. Then come the frame and what is within it.
static constexpr int sizeOfVersion = sizeof(quint32) + 2 * sizeof(quint16);

namespace
{

/// What window managers tell there, and Qt doesn't.
struct XServer {
    xcb_connection_t *connection = nullptr; ///< null under Wayland

    XServer()
    {
        if (const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>())
            connection = x11->connection();
    }

    xcb_atom_t atom(const QByteArray &name) const
    {
        const auto request = xcb_intern_atom(connection, false, uint16_t(name.size()), name.constData());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
            xcb_intern_atom_reply(connection, request, nullptr), &std::free);
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    }

    QList<uint32_t> property(xcb_window_t window, const QByteArray &name) const
    {
        constexpr uint32_t most = 64;
        const auto request =
            xcb_get_property(connection, false, window, atom(name), XCB_GET_PROPERTY_TYPE_ANY, 0, most);
        const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
            xcb_get_property_reply(connection, request, nullptr), &std::free);
        if (!reply || reply->format != 32)
            return {};
        const auto *values = static_cast<const uint32_t *>(xcb_get_property_value(reply.get()));
        return {values, values + reply->value_len};
    }
};

} // namespace

static QRect fittedToScreens(const QRect &frame)
{
    QList<QRect> rooms;
    for (const QScreen *screen : QGuiApplication::screens())
        rooms << screen->availableGeometry();
    return fittedToScreens(frame, rooms);
}

QPoint alertPosition(const QSize &window, const QRect &screen)
{
    const auto partAbove = [](int height) { return height - int(std::floor(height * 7 / 10.0)); };
    const int x = screen.width() / 2 - window.width() / 2;
    int y = partAbove(screen.height()) - (window.height() - window.height() / 2);
    if (y <= 0)
        y = partAbove(screen.height() - window.height());
    // The title bar stays within reach, and on this screen.
    return screen.topLeft() + QPoint(std::max(x, 0), std::max(y, 0));
}

void moveToAlertPositionOnScreen(QWidget &window, const QScreen *screen)
{
    if (screen)
        window.move(alertPosition(window.frameSize(), screen->geometry()));
}

QRect fittedToScreens(const QRect &frame, const QList<QRect> &screens)
{
    QRegion outside(frame);
    for (const QRect &screen : screens)
        outside -= screen;
    if (outside.isEmpty() || screens.isEmpty())
        return frame;
    const QRect room = *std::ranges::max_element(screens, {}, [&](const QRect &screen) {
        const QSize shown = (frame & screen).size();
        return shown.width() * shown.height();
    });
    const QSize size = frame.size().boundedTo(room.size());
    const QPoint farthest = room.bottomRight() - QPoint(size.width() - 1, size.height() - 1);
    return {
        QPoint(std::clamp(frame.x(), room.x(), farthest.x()), std::clamp(frame.y(), room.y(), farthest.y())),
        size};
}

void placeWindow(QWidget &window, const QRect &place)
{
    const QRect frame = fittedToScreens(place.adjusted(0, 0, 0, titleBar));
    window.resize(frame.size() - QSize(0, titleBar));
    window.move(frame.topLeft());
}

bool restoreWindow(QWidget &window, const QByteArray &saved)
{
    if (!window.restoreGeometry(saved))
        return false;
    if (window.isMaximized() || window.isFullScreen())
        return true;
    // Qt has made room for a frame that it guesses. The data has the true one.
    QDataStream stream(saved);
    stream.skipRawData(sizeOfVersion);
    QRect frame, content;
    stream >> frame >> content;
    if (frame == content) // it had none, or was never shown
        frame.setTop(frame.top() - titleBar);
    const QRect fitted = fittedToScreens(frame);
    window.setGeometry({content.topLeft() + fitted.topLeft() - frame.topLeft(),
                        content.size() + fitted.size() - frame.size()});
    return true;
}

QByteArray savedWithPlaceBefore(const QWidget &window, const QRect &placeBefore)
{
    QByteArray saved = window.saveGeometry();
    QDataStream stream(&saved, QIODevice::ReadWrite);
    stream.skipRawData(sizeOfVersion + 4 * sizeof(qint32));
    stream << placeBefore;
    return saved;
}

void keepFromSession(QWidget &window) { window.setWindowRole(QUuid::createUuid().toString(QUuid::Id128)); }

bool isRolledUp(const QWidget &window)
{
    const XServer server;
    return window.isVisible() && server.connection &&
           server.property(xcb_window_t(window.winId()), "_NET_WM_STATE")
               .contains(server.atom("_NET_WM_STATE_SHADED"));
}

/// Window managers open only a new native window for sure.
void unroll(QWidget &window)
{
    if (!isRolledUp(window))
        return;
    const QRect place = window.geometry(); // that of its frame is known late, and would let it drift
    window.hide();
    window.windowHandle()->destroy();
    window.setGeometry(place);
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
}

QWidget *windowInFront()
{
    const XServer server;
    if (!server.connection)
        return nullptr;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server.connection)).data->root;
    return QWidget::find(server.property(root, "_NET_ACTIVE_WINDOW").value(0));
}

void giveKeyboard(const QWidget &window)
{
    const XServer server;
    if (!server.connection || !window.testAttribute(Qt::WA_Mapped))
        return;
    xcb_set_input_focus(server.connection, XCB_INPUT_FOCUS_PARENT, xcb_window_t(window.winId()),
                        XCB_CURRENT_TIME);
    xcb_flush(server.connection);
}

quint32 *windowOfKey(const QByteArray &kindOfEvent, void *event)
{
    if (kindOfEvent != "xcb_generic_event_t")
        return nullptr;
    auto *key = static_cast<xcb_key_press_event_t *>(event); // a release looks alike
    const int type = key->response_type & 0x7f;              // without the mark of what a program has sent
    return type == XCB_KEY_PRESS || type == XCB_KEY_RELEASE ? &key->event : nullptr;
}

void keepOnScreens(QWidget &window) { window.move(fittedToScreens(window.frameGeometry()).topLeft()); }

void closeByKeys(QWidget &window, const QList<QKeySequence> &keys)
{
    for (const QKeySequence &key : keys)
        QObject::connect(new QShortcut(key, &window), &QShortcut::activated, &window, &QWidget::close);
}
