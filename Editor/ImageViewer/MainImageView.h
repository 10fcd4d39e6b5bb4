#pragma once

#include "Editor/Page/PageGestures.h"
#include "Platform/Notifications.h"
#include "Platform/Timer.h"

#include <QAbstractScrollArea>

/// A screenshot in which the user picks the cursor's target, and the corner of a window that it is measured
/// from. Points are in the image's pixels.
class MainImageView : public QAbstractScrollArea, public Platform::Object
{
public:
    /// What the mouse moves. The corners stand in the order of the Cursor block's.
    enum Mode { Target = 1, TopLeft, BottomLeft, BottomRight, TopRight, Move };

    MainImageView();

    /// Called when any of the following has changed.
    std::function<void()> changed = [] {};
    const QImage &image() const { return image_; }
    double zoomScale() const { return zoomScale_; }
    QColor iconColor() const { return iconColor_; }
    /// The chosen one, or that of the keys which are held.
    Mode mode() const;
    std::optional<QPoint> pointerLocation() const { return pointerLocation_; }
    /// From the corner to the target, once one of them is picked.
    std::optional<QPoint> distance() const;

    void setImage(const QImage &image);
    void setZoomScale(double zoomScale);
    void setIconColor(const QColor &color);
    void doChangeMode(Mode mode);

private:
    QPoint origin() const;
    /// At 100 % each of its pixels is one of the screen's, which can be smaller than Qt's.
    double scale() const { return zoomScale_ / devicePixelRatioF(); }
    QSize scaledSize() const { return image_.size() * scale(); }
    QPoint imagePointAt(const QPoint &inViewport) const;
    void scrollTo(const QPoint &place);
    void updateRanges();
    void hold(Qt::KeyboardModifiers modifiers);
    void updateDraggedMouse();
    void elementValueChanged(const QVariantMap &info);
    void refresh();
    void drawIcons(QPainter &painter) const;

    void resizeEvent(QResizeEvent *) override { updateRanges(); }
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override { keyPressEvent(event); }
    void focusOutEvent(QFocusEvent *) override;
    void hideEvent(QHideEvent *) override { endDrag(); }
    void endDrag();

    QImage image_;
    double zoomScale_ = 1;
    QColor iconColor_ = Qt::red;
    Mode dragMode_ = Target;
    int corner_ = 0;
    bool drawTargetIcons_ = false;
    QPoint targetLocationStart_; ///< the corner
    QPoint targetLocationEnd_;
    std::optional<QPoint> pointerLocation_;

    Qt::KeyboardModifiers modifiers_;
    bool scrollDrag_ = false;       ///< the space bar is held
    QPoint pointer_;                ///< in the viewport
    std::optional<QPoint> grabbed_; ///< of the scaled image, under the pointer while the button is down
    AutoScroll autoScroll_;
    Platform::Timer scrollTimer_;
    Platform::Observations observations_;
};
