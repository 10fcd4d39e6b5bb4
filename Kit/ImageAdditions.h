#pragma once

#include <QImage>

/// The image at that opacity on a ground of the colour.
QImage imageByOverlayingOntoColor(const QImage &image, const QColor &color, double fraction);
/// The image, and above it at that opacity the overlay's shape in the colour.
QImage imageByOverlaying(QImage image, QImage overlay, const QColor &color, double fraction);
