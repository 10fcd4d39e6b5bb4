#pragma once

#include <QRectF>
#include <QVariantList>

#include <vector>

class QPainter;

/// A key cap on the picture of a whole keyboard.
struct KeySource {
    /// Of the picture, whose y runs downwards.
    static constexpr QSize basicSize{525, 140};
    /// The keys of an ANSI, ISO or JIS keyboard. Where two overlap, the first is on top.
    static std::vector<KeySource> keysOf(quint32 keyboard);

    QRectF bounds;
    quint16 usage;
    quint16 usagePage;
    quint32 keyboard;

    bool containsPoint(const QPointF &point) const;
    /// Its press and its release.
    QVariantList eventNumberArray() const;
    /// With the user's keyboard layout. Empty for keys that bear a sign.
    QString title() const;
    void draw(QPainter &painter) const;

private:
    void drawBackground(QPainter &painter) const;
    bool isTallReturn() const;
    QMarginsF titleInsets() const;
};
