#pragma once

#include "Kit/Look.h"

#include <QPainter>
#include <QWidget>

/// The line that ends a bar.
class Hairline : public QWidget
{
public:
    Hairline() { setFixedHeight(1); }

private:
    void paintEvent(QPaintEvent *) override { QPainter(this).fillRect(rect(), Look::text(18)); }
};
