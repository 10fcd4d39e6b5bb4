#pragma once

#include <QPointF>
#include <QRectF>
#include <QStringList>

#include <functional>
#include <numeric>
#include <optional>

/// The user's desktop: what programs there get from keyboard and mouse, and where the pointer, the screens
/// and the windows are. Points are in global coordinates: the origin is at the top left, y grows downwards.
namespace Platform
{

/// Key codes are virtual ones, as documents hold them; only the machine knows what its system calls a key.
struct KeyEvent {
    /// Keys that have no virtual key code of their own go by their USB usage, added to this.
    static constexpr quint16 byUsage = 0x200;

    quint16 keyCode = 0;
    bool isDown = false;
    bool isRepeat = false;
    quint64 flags = 0; ///< the modifier keys that the sender holds
};

enum class PointerEvent : quint32 { Moved = 5, LeftDragged = 6, RightDragged = 7, OtherDragged = 27 };

struct KeyRepeat {
    double delay = 0.5;
    double interval = 1.0 / 30;
};

class Desktop
{
public:
    virtual ~Desktop() = default;

    /// Events go out in the order of the calls, which may come from any thread. What is held when the program
    /// ends, in whatever way, is released.
    virtual void postKey(const KeyEvent &event) = 0;
    /// How long to wait before so many keys are posted in a row, lest those who read them lose some.
    virtual double secondsUntilRoomForKeys(int count) const = 0;
    /// What a text leaves to each of its letters at least, lest the programs here lose or mix some.
    virtual double secondsPerLetter() const = 0;
    /// Usages of the consumer page, such as 0xE9 for "volume up".
    virtual void postConsumerKey(quint16 usage, bool isDown) = 0;
    /// Buttons count from 0: left, right, middle, and the others.
    virtual void postButton(int button, bool isDown) = 0;
    /// Steps of the wheels, positive for up and for left.
    virtual void postScroll(int vertical, int horizontal, int third) = 0;
    virtual void postPointer(PointerEvent kind, QPointF position, quint64 flags) = 0;
    virtual void postPointerDistance(QPointF distance) = 0;
    /// Whether the pointer goes farther or less far than such a distance, depending on the speed.
    virtual bool acceleratesDistances() const = 0;

    /// Whether a key press that reaches one of our windows was posted by us. The code is the kernel's; the
    /// time is the window system's for that event, in milliseconds, or 0 for the present.
    virtual bool hasPressed(quint16 linuxCode, quint32 time) const = 0;
    static constexpr quint16 anyKey = 0; ///< whether some key was posted just before
    /// Once a window got it. The next press of that key may be the user's.
    virtual void forgetPress(quint16 linuxCode, quint32 time) = 0;

    /// As the desktop last told, which is a moment after the key. From any thread.
    virtual bool isCapsLockOn() const = 0;

    /// Nothing where the desktop doesn't tell.
    virtual std::optional<QPointF> pointerPosition() = 0;
    virtual quint32 pressedButtons() = 0;
    /// The places of all screens, the main one first; never empty.
    virtual QList<QRectF> screens() = 0;
    virtual KeyRepeat keyRepeat() = 0;

    /// The frame of the window that has the keyboard, or of the window of the same program with exactly that
    /// title.
    virtual std::optional<QRectF> focusedWindow() = 0;
    virtual std::optional<QRectF> windowWithTitle(const QString &title) = 0;

    /// What keeps events from getting out, each with what to do about it.
    virtual QStringList problems() const = 0;
};

/// What holds all of them.
inline QRectF areaOf(const QList<QRectF> &screens)
{
    return std::accumulate(screens.begin(), screens.end(), QRectF(), std::bit_or());
}

} // namespace Platform
