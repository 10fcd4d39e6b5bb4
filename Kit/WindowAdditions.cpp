#include "Kit/WindowAdditions.h"

#include <QScreen>
#include <QWidget>

QPoint alertPosition(const QSize &window, const QRect &screen)
{
    const auto partAbove = [](int height) { return height - int(std::floor(height * 7 / 10.0)); };
    const int x = screen.width() / 2 - window.width() / 2;
    int y = partAbove(screen.height()) - (window.height() - window.height() / 2);
    if (y <= 0)
        y = partAbove(screen.height() - window.height());
    // The title bar stays within reach, and on this screen.
    return screen.topLeft() + QPoint(std::max(x, 0), std::max(y, 0));
}

void moveToAlertPositionOnScreen(QWidget &window, const QScreen *screen)
{
    if (screen)
        window.move(alertPosition(window.frameSize(), screen->geometry()));
}
