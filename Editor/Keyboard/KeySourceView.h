#pragma once

#include "Editor/Pictures/KeySource.h"
#include "Platform/Notifications.h"

#include <QWidget>

class QMimeData;

/// A whole keyboard, as large as its room allows, whose keys are dragged onto pages and into inspectors.
class KeySourceView : public QWidget
{
public:
    KeySourceView();

    /// Null between the keys.
    const KeySource *keyAt(const QPointF &point) const;
    /// The key alone for lists of keys, and for pages a block that presses it with the modifiers.
    static QMimeData *dataFor(const KeySource &key, Qt::KeyboardModifiers held);

    QSize sizeHint() const override { return KeySource::basicSize * 1.25; }

private:
    QTransform fromKeyboard() const;
    void buildKeySources();
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

    std::vector<KeySource> keyArray_;
    QImage picture_;
    std::optional<QPointF> mouseDownLocation_; ///< until the press has begun a drag
    Platform::Observations observations_;
};
