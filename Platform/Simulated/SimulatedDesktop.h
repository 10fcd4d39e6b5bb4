#pragma once

#include "Platform/Clock.h"
#include "Platform/Desktop.h"

#include <QMap>

#include <atomic>

namespace Platform
{

/// A desktop that only writes down what it gets. The public members are what the program is told of it.
class SimulatedDesktop : public Desktop
{
public:
    explicit SimulatedDesktop(const Clock &clock) : clock_(clock) {}

    /// What was posted since the last call, a line for each event with the machine's uptime in seconds:
    /// "0.250 key 0x31 down", "0.250 key 0x00 repeat 0x20002" (with modifier flags), "1.000 consumer key 0xE9
    /// up", "1.000 button 0 down", "1.000 scroll -1 0 0", "1.000 moved to 10,20", "1.000 dragged with 0 to
    /// 10,20".
    QStringList takeEvents();

    std::optional<QPointF> position = QPointF(0, 0); ///< follows what is posted, unless there is none
    bool isAccelerated = false;
    quint32 buttons = 0; ///< likewise
    QList<QRectF> monitors{{0, 0, 1920, 1080}};
    KeyRepeat repeat{0.5, 0.1};
    QMap<QString, QRectF> windows; ///< of the program in front, by title
    QString focusedTitle;
    double secondsPerKey = 0;    ///< that its readers need
    double secondsForLetter = 0; ///< that its programs need
    std::atomic<bool> capsLock = false;

    QList<quint16> keysInWindows; ///< that count as posted when a window gets them

    void postKey(const KeyEvent &event) override;
    double secondsUntilRoomForKeys(int count) const override;
    double secondsPerLetter() const override { return secondsForLetter; }
    void postConsumerKey(quint16 usage, bool isDown) override;
    void postButton(int button, bool isDown) override;
    void postScroll(int vertical, int horizontal, int third) override;
    void postPointer(PointerEvent kind, QPointF newPosition, quint64 flags) override;
    void postPointerDistance(QPointF distance) override;
    bool acceleratesDistances() const override { return isAccelerated; }
    bool hasPressed(quint16 linuxCode, quint32) const override { return keysInWindows.contains(linuxCode); }
    void forgetPress(quint16 linuxCode, quint32) override { keysInWindows.removeOne(linuxCode); }
    bool isCapsLockOn() const override { return capsLock; }

    std::optional<QPointF> pointerPosition() override { return position; }
    quint32 pressedButtons() override { return buttons; }
    QList<QRectF> screens() override { return monitors; }
    KeyRepeat keyRepeat() override { return repeat; }
    std::optional<QRectF> focusedWindow() override { return windowWithTitle(focusedTitle); }
    std::optional<QRectF> windowWithTitle(const QString &title) override;
    QStringList problems() const override { return {}; }

    /// For what else the user would see or hear.
    void record(const QString &event);

private:
    const Clock &clock_;
    QStringList events_;
    qint64 lastKeyIsRead_ = 0; ///< as uptime
};

} // namespace Platform
