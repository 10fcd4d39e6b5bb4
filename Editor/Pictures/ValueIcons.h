#pragma once

#include "Programming/Wiring/SingleConnection.h"

#include <QImage>

class QPainter;

/// The small pictures on which values stand: round for ON/OFF, square for numbers.
enum class ValueIcon { StandardBoolean, StandardInteger };

ValueIcon valueIconFor(ConnectionType type);
QSize valueIconSize(ValueIcon icon);
QImage idleImage(ValueIcon icon, qreal scale);
QImage highlightImage(ValueIcon icon, qreal scale);

/// What stands on the icon for a value.
QString valueText(ValueIcon icon, qint32 value);

/// Draws values on their icons, as they flash and fade. One is made for each frame and serves all its points.
class InputOutputImages
{
public:
    explicit InputOutputImages(qreal scale) : scale_(scale) {}

    void draw(QPainter &painter, const QPointF &center, ValueIcon icon, qint32 value,
              int fadeProgress = SingleConnection::fadeSteps);

private:
    static constexpr int frameCount = 9;
    const QImage &frame(ValueIcon icon, int fadeProgress);
    const QImage &glyph(const QString &text, bool halo);

    qreal scale_;
    QImage frames_[int(ValueIcon::StandardInteger) + 1][frameCount];
    QHash<QString, QImage> glyphs_[2];
};

/// An icon that lights up when a control is used and then fades, as rows of the palette have it.
struct OutputValueIcon {
    ValueIcon icon = ValueIcon::StandardBoolean;
    bool drawsIdleImage = false;
    int hiliteStep = 0;

    /// Answers false when it was fully lit already.
    bool resetFade() { return std::exchange(hiliteStep, fullyLit) != fullyLit; }
    /// Answers whether it is still fading.
    bool advanceFade() { return hiliteStep > 0 && --hiliteStep > 0; }
    void drawAtPoint(QPainter &painter, const QPointF &topLeft, qreal scale) const;

    static constexpr int fullyLit = 14;
    static constexpr int fadingBelow = 10;
};
