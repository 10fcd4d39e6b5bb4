#include "Editor/ImageViewer/MainImageView.h"

#include "Basics/Color.h"
#include "Basics/Localizers.h"
#include "Editor/Shared/CursorPicking.h"
#include "Kit/Drawing.h"
#include "Platform/Machine.h"
#include "Platform/Preferences.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

using namespace Platform;

static constexpr auto iconColorKey = "MainImageViewIconColor";

MainImageView::MainImageView()
{
    setAccessibleName(localized("Screenshot"));
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setMouseTracking(true);
    horizontalScrollBar()->setSingleStep(20);
    verticalScrollBar()->setSingleStep(20);
    if (const auto color = Color::vxw_colorWithArchivedData(UserDefaults::value(iconColorKey).toByteArray());
        color && color->rgba())
        iconColor_ = Drawing::colorOf(*color);
    for (const NotificationName &name : {CursorPropertiesControllerCornerChangedNotification,
                                         CursorPropertiesControllerDistanceChangedNotification})
        observations_.observe(name, [this](const Notification &edit) { elementValueChanged(edit.info); });
}

MainImageView::Mode MainImageView::mode() const
{
    if (scrollDrag_ || modifiers_ & Qt::ControlModifier)
        return Move;
    return modifiers_ & (Qt::AltModifier | Qt::MetaModifier) ? Mode(TopLeft + corner_) : dragMode_;
}

std::optional<QPoint> MainImageView::distance() const
{
    if (!drawTargetIcons_ || image_.isNull())
        return {};
    return targetLocationEnd_ - targetLocationStart_;
}

void MainImageView::refresh()
{
    viewport()->setCursor(image_.isNull()  ? Qt::ArrowCursor
                          : mode() == Move ? Qt::OpenHandCursor
                                           : Qt::CrossCursor);
    viewport()->update();
    changed();
}

void MainImageView::setImage(const QImage &image)
{
    image_ = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    image_.setDevicePixelRatio(1);
    drawTargetIcons_ = false;
    targetLocationStart_ = targetLocationEnd_ = {};
    pointerLocation_.reset();
    zoomScale_ = 1;
    updateRanges();
    scrollTo({});
    refresh();
}

void MainImageView::setIconColor(const QColor &color)
{
    iconColor_ = color;
    UserDefaults::setValue(
        iconColorKey,
        Color(Color::DeviceRGB, {color.redF(), color.greenF(), color.blueF(), 1}).vxw_archivedData());
    refresh();
}

void MainImageView::doChangeMode(Mode mode)
{
    dragMode_ = mode;
    if (mode != Target && mode != Move) {
        corner_ = mode - TopLeft;
        post(MainImageViewCornerChanged, this, {{"Corner", corner_}});
    }
    refresh();
}

void MainImageView::elementValueChanged(const QVariantMap &info)
{
    corner_ = std::clamp(info.value(CursorPropertiesControllerCorner, corner_).toInt(), 0, 3);
    if (dragMode_ != Target && dragMode_ != Move)
        dragMode_ = Mode(TopLeft + corner_);
    const auto along = [&](const QString &key, int now) {
        constexpr double beyondAnyImage = 1e6;
        return qRound(std::clamp(info.value(key, now).toDouble(), -beyondAnyImage, beyondAnyImage));
    };
    const QPoint now = targetLocationEnd_ - targetLocationStart_;
    targetLocationEnd_ = targetLocationStart_ + QPoint(along(CursorPropertiesControllerXDistance, now.x()),
                                                       along(CursorPropertiesControllerYDistance, now.y()));
    drawTargetIcons_ = true;
    refresh();
}

// Size and place

QPoint MainImageView::origin() const
{
    return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

QPoint MainImageView::imagePointAt(const QPoint &inViewport) const
{
    const QPoint point = (inViewport + origin()) / scale();
    return {std::clamp(point.x(), 0, image_.width()), std::clamp(point.y(), 0, image_.height())};
}

void MainImageView::scrollTo(const QPoint &place)
{
    horizontalScrollBar()->setValue(place.x());
    verticalScrollBar()->setValue(place.y());
}

void MainImageView::updateRanges()
{
    const QSize room = viewport()->size(), beyond = scaledSize() - room;
    horizontalScrollBar()->setRange(0, beyond.width());
    verticalScrollBar()->setRange(0, beyond.height());
    horizontalScrollBar()->setPageStep(room.width());
    verticalScrollBar()->setPageStep(room.height());
}

void MainImageView::setZoomScale(double zoomScale)
{
    const auto middle = [this] { return QRectF({}, viewport()->size().boundedTo(scaledSize())).center(); };
    QPointF focus = dragMode_ == Target ? targetLocationEnd_ : targetLocationStart_;
    if (!drawTargetIcons_ || dragMode_ == Move)
        focus = (origin() + middle()) / scale();
    zoomScale_ = zoomScale;
    updateRanges();
    scrollTo((focus * scale() - middle()).toPoint());
    refresh();
}

// The mouse and the keys

void MainImageView::hold(Qt::KeyboardModifiers modifiers)
{
    if (std::exchange(modifiers_, modifiers) != modifiers)
        refresh();
}

void MainImageView::mousePressEvent(QMouseEvent *event)
{
    hold(event->modifiers());
    pointer_ = event->pos();
    if (event->button() != Qt::LeftButton || !QRect({}, scaledSize()).contains(pointer_ + origin()))
        return;
    grabbed_ = pointer_ + origin();
    updateDraggedMouse();
}

void MainImageView::mouseMoveEvent(QMouseEvent *event)
{
    hold(event->modifiers());
    pointer_ = event->pos();
    if (!grabbed_) {
        if (QRect({}, scaledSize()).contains(pointer_ + origin()))
            pointerLocation_ = imagePointAt(pointer_);
        changed();
    } else if (mode() == Move) {
        scrollTimer_.invalidate();
        scrollTo(*grabbed_ - pointer_);
    } else if (viewport()->rect().contains(pointer_)) {
        scrollTimer_.invalidate();
        updateDraggedMouse();
    } else if (!scrollTimer_.isValid()) {
        autoScroll_ = {};
        scrollTimer_.start(now() + AutoScroll::interval, AutoScroll::interval, [this] {
            scrollTo(origin() + autoScroll_.step(pointer_ + origin(), QRectF(origin(), viewport()->size()),
                                                 scaledSize()));
            updateDraggedMouse();
        });
    }
}

void MainImageView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        endDrag();
}

void MainImageView::endDrag()
{
    grabbed_.reset();
    scrollTimer_.invalidate();
}

void MainImageView::updateDraggedMouse()
{
    if (mode() == Move)
        return;
    grabbed_ = pointer_ + origin();
    pointerLocation_ = (mode() == Target ? targetLocationEnd_ : targetLocationStart_) =
        imagePointAt(pointer_);
    drawTargetIcons_ = true;
    refresh();
    post(MainImageViewPointSelected, this,
         {{"X Location", double(targetLocationEnd_.x())},
          {"Y Location", double(targetLocationEnd_.y())},
          {"XOrigin", double(targetLocationStart_.x())},
          {"YOrigin", double(targetLocationStart_.y())},
          {"MinimumX", 0},
          {"MinimumY", 0},
          {"MaximumX", double(image_.width())},
          {"MaximumY", double(image_.height())}});
}

void MainImageView::keyPressEvent(QKeyEvent *event)
{
    const bool isPress = event->type() == QEvent::KeyPress;
    hold(event->modifiers());
    if (event->key() == Qt::Key_Space && !event->isAutoRepeat()) {
        scrollDrag_ = isPress;
        refresh();
    } else if (isPress && event->key() != Qt::Key_Space) {
        QAbstractScrollArea::keyPressEvent(event);
    }
}

/// The keys are let go where this view does not hear of it.
void MainImageView::focusOutEvent(QFocusEvent *)
{
    scrollDrag_ = false;
    modifiers_ = {};
    refresh();
}

// Drawing

void MainImageView::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    const QRect whole({}, scaledSize());
    painter.translate(-origin());
    painter.setClipRect(whole);
    // Enlarged, its pixels stay apart, so that one of them can be picked.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, zoomScale_ < 1);
    painter.drawImage(whole, image_);
    if (distance())
        drawIcons(painter);
}

void MainImageView::drawIcons(QPainter &painter) const
{
    const QPoint corner = targetLocationStart_ * scale();
    const QTransform atCorner = QTransform::fromTranslate(corner.x(), corner.y()).rotate(-90 * corner_);
    const QRect whole({}, scaledSize());
    const int reach = std::max(whole.width(), whole.height());
    const QRect window = atCorner.mapRect(QRectF(0, 0, reach, reach)).toRect();
    for (const QRect &outside : QRegion(whole) - window)
        painter.fillRect(outside, QColor(0, 0, 0, 64));

    QColor strong = iconColor_, faint = iconColor_;
    strong.setAlphaF(0.85f);
    faint.setAlphaF(0.2f);
    const auto circle = [](double radius) { return QRectF(-radius, -radius, 2 * radius, 2 * radius); };
    const auto drawCross = [&](double length) {
        painter.drawLine(QLineF(-7.5, 0, length, 0));
        painter.drawLine(QLineF(0, -7.5, 0, length));
    };
    painter.setRenderHint(QPainter::Antialiasing);

    // The open quarter and the long lines point into the window.
    constexpr int threeQuarters = 270 * 16;
    painter.save();
    painter.setTransform(atCorner, true);
    painter.translate(-0.5, -0.5);
    painter.setPen(Qt::NoPen);
    painter.setBrush(faint);
    painter.drawPie(circle(7), 0, threeQuarters);
    painter.setPen(strong);
    painter.drawArc(circle(7), 0, threeQuarters);
    painter.drawArc(circle(3), 0, threeQuarters);
    drawCross(82.5);
    painter.restore();

    painter.translate(targetLocationEnd_ * scale() - QPointF(0.5, 0.5));
    painter.setPen(strong);
    painter.drawEllipse(circle(5));
    drawCross(7.5);
}
