#pragma once

#include <QWidget>

#include <functional>
#include <optional>

/// A bar with a cell for each integer of a range, coloured stretches, a mark at the current value, and thumbs
/// that the user drags. It only shows: a drag is reported, and the owner answers with the thumbs as they are
/// then.
class BarControl : public QWidget
{
public:
    /// Lower thumbs stand below the bar at their cell's left edge, upper ones above it at the right edge.
    enum Part { Center, Lower, Upper };
    struct Thumb {
        int identifier;
        Part part;
        qint64 value;
        bool isHollow = false;
        bool isSecondary = false;
    };
    /// From its first value to its last; nothing where that lies before the first.
    struct Stretch {
        qint64 first, last;
        bool isSecondary = false;
    };
    struct Content {
        qint64 minimum = 0, maximum = 0; ///< the wrong way round, the bar is empty
        std::vector<Stretch> stretches = {};
        std::vector<Thumb> thumbs = {}; ///< where they overlap, the first is on top
    };

    BarControl();

    const Content &content() const { return content_; }
    void setContent(Content content);
    std::optional<qint64> currentValue() const { return currentValue_; }
    void setCurrentValue(std::optional<qint64> value);
    /// Where a press takes hold of the thumb.
    QRectF hitBoundsOfThumb(const Thumb &thumb) const;

    /// The value under the dragged thumb; nothing while that is the one that it started from, or while the
    /// pointer is far from the bar. The last report of a drag is that of the release.
    std::function<void(int identifier, std::optional<qint64> value, bool isDragging)> dragged;

private:
    struct Drag {
        Thumb thumb;
        double offset; ///< of the pointer from the thumb's place
        std::optional<qint64> value = {};
    };

    QRectF occupiedBounds() const;
    double locationOfEffectiveValue(double value) const;
    double locationOfThumb(const Thumb &thumb) const;
    qint64 valueOfLocation(double location, Part part) const;
    QColor tint(bool isSecondary) const;
    void drawThumb(QPainter &painter, const Thumb &thumb) const;

    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

    Content content_;
    std::optional<qint64> currentValue_;
    std::optional<Drag> drag_;
};
