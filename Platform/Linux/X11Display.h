#pragma once

#include "Platform/Desktop.h"

#include <memory>

namespace Platform
{

/// A connection to the X server, for what programs there see of keyboard, pointer and windows. Not for
/// several threads at once.
class X11Display
{
public:
    /// Null without a server.
    static std::unique_ptr<X11Display> open();
    ~X11Display();

    /// Whether the server has ended. Its library takes a few more questions, and then crashes.
    bool isLost() const;
    /// Whether the server has the screen and the pointer. Under Wayland it only serves older programs.
    bool ownsScreen() const;
    /// Whether it listens to the machine's devices. Those that show their screen elsewhere don't.
    bool readsDevices() const;

    /// Keys are named by their Linux codes, buttons count as the program does. They come out of the server's
    /// test extension; what is held when the program ends is released.
    /// False for keys that the server has no number for.
    bool sendKey(quint16 linuxKeyCode, bool isDown);
    /// Programs have ten of the server's buttons, and four of those are the wheels.
    static constexpr int lastButton = 5;
    void sendButton(int button, bool isDown);
    void sendScroll(int vertical, int horizontal);
    void movePointer(QPoint position);
    void movePointerBy(QPoint distance);

    struct Pointer {
        QPoint position;
        quint32 buttons; ///< one bit for each of left, right and middle
    };
    std::optional<Pointer> pointer() const;
    QList<QRectF> screens() const;
    std::optional<QRectF> focusedWindow() const;
    std::optional<QRectF> windowWithTitle(const QString &title) const;
    KeyRepeat keyRepeat() const;

private:
    struct Parts;
    explicit X11Display(std::unique_ptr<Parts> parts);
    std::unique_ptr<Parts> parts_;
};

} // namespace Platform
