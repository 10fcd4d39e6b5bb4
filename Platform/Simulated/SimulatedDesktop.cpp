#include "Platform/Simulated/SimulatedDesktop.h"

#include "Platform/TextFormat.h"

#include <mutex>
#include <utility>

namespace Platform
{

namespace
{

std::mutex eventsMutex; ///< in real time, threads post while the main one takes

const char *upOrDown(bool isDown) { return isDown ? "down" : "up"; }

QString pointText(QPointF point) { return QString("%1,%2").arg(point.x()).arg(point.y()); }

const char *movement(PointerEvent kind)
{
    switch (kind) {
    case PointerEvent::LeftDragged:
        return "dragged with 0";
    case PointerEvent::RightDragged:
        return "dragged with 1";
    case PointerEvent::OtherDragged:
        return "dragged with another";
    case PointerEvent::Moved:
        break;
    }
    return "moved";
}

} // namespace

QStringList SimulatedDesktop::takeEvents()
{
    const std::lock_guard lock(eventsMutex);
    return std::exchange(events_, {});
}

void SimulatedDesktop::record(const QString &event)
{
    const std::lock_guard lock(eventsMutex);
    events_ += formatted("%.3f ", double(clock_.uptime()) / 1e9) + event;
}

double SimulatedDesktop::secondsUntilRoomForKeys(int count) const
{
    return double(std::max<qint64>(0, lastKeyIsRead_ - clock_.uptime())) / 1e9 + (count - 1) * secondsPerKey;
}

void SimulatedDesktop::postKey(const KeyEvent &event)
{
    lastKeyIsRead_ = clock_.uptime() + qint64(secondsPerKey * 1e9);
    record(formatted("key 0x%02X %s", event.keyCode, event.isRepeat ? "repeat" : upOrDown(event.isDown)) +
           (event.flags ? formatted(" 0x%X", event.flags) : QString()));
}

void SimulatedDesktop::postConsumerKey(quint16 usage, bool isDown)
{
    record(formatted("consumer key 0x%02X %s", usage, upOrDown(isDown)));
}

void SimulatedDesktop::postButton(int button, bool isDown)
{
    const quint32 bit = 1U << button;
    buttons = isDown ? buttons | bit : buttons & ~bit;
    record(formatted("button %d %s", button, upOrDown(isDown)));
}

void SimulatedDesktop::postScroll(int vertical, int horizontal, int third)
{
    record(formatted("scroll %d %d %d", vertical, horizontal, third));
}

void SimulatedDesktop::postPointer(PointerEvent kind, QPointF newPosition, quint64 flags)
{
    if (position)
        position = newPosition;
    record(formatted("%s to %@", movement(kind), pointText(newPosition)) +
           (flags ? formatted(" 0x%X", flags) : QString()));
}

void SimulatedDesktop::postPointerDistance(QPointF distance)
{
    if (position)
        *position += distance;
    record(formatted("moved by %@", pointText(distance)));
}

std::optional<QRectF> SimulatedDesktop::windowWithTitle(const QString &title)
{
    const auto window = windows.constFind(title);
    return window == windows.constEnd() ? std::nullopt : std::optional(*window);
}

} // namespace Platform
