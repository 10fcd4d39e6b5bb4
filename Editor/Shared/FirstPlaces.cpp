#include "Editor/Shared/FirstPlaces.h"

#include "Kit/Layout.h"

#include <algorithm>

namespace FirstPlaces
{

namespace
{

constexpr QSize mainSize{1080, 788}, paletteSize{256, 640};
constexpr int inspectorHeight = 450;
constexpr int usualMain = 800, narrowestMain = 740, narrowestPalette = 208, gap = 12, titleBar = 36;
constexpr int leastUseful = 580; ///< with less no two blocks fit side by side in the main window
constexpr int lowestPalette = 296, heightForCapture = 386; ///< the button at the foot of a device's panel

int widthOfInspector() { return Layout::forFont(Layout::inspectorWidth); }

int oneColumn() { return gap + widthOfInspector(); }

/// Whether palette and inspector stand one above the other. A low screen rather has a narrow main window.
bool isNarrow(const QRect &room)
{
    const bool isLow = room.height() < lowestPalette + heightForCapture + 2 * titleBar;
    const int free = room.width() - oneColumn() - gap - narrowestPalette - gap;
    return free < (isLow ? leastUseful : narrowestMain);
}

int widthOfPalette(const QRect &room)
{
    return std::clamp(room.width() - usualMain - oneColumn() - 2 * gap, narrowestPalette,
                      paletteSize.width());
}

int widthOfTools(const QRect &room)
{
    return oneColumn() + gap + (isNarrow(room) ? 0 : widthOfPalette(room) + gap);
}

/// Where the main window leaves too little room, they cover a part of it rather than each other.
int leftOfTools(const QRect &room, const QRect &mainFrame)
{
    return std::min(mainFrame.right(), room.right() - widthOfTools(room)) + gap;
}

/// Where the upper of the two ends, which is the palette.
int heightOfUpper(const QRect &room)
{
    const int left = std::min(room.height() / 2, room.height() - heightForCapture - titleBar);
    return std::max(left, lowestPalette + titleBar);
}

} // namespace

QRect mainWindow(const QRect &room)
{
    const int free = room.width() - widthOfTools(room);
    const int width = free < leastUseful ? room.width() * 9 / 10 : free; // better covered in part
    const QSize size = mainSize.boundedTo({width, room.height() * 9 / 10});
    return {room.topLeft() + QPoint((width - size.width()) / 2, (room.height() - size.height()) / 3), size};
}

QRect inspector(const QRect &room, const QRect &mainFrame)
{
    const int left = leftOfTools(room, mainFrame);
    if (isNarrow(room))
        return {left, room.top() + heightOfUpper(room), widthOfInspector(),
                room.height() - heightOfUpper(room) - titleBar};
    const int bottom = std::min(mainFrame.bottom(), room.bottom()) - titleBar;
    return {left, std::max(bottom - inspectorHeight, room.top()), widthOfInspector(), inspectorHeight};
}

QRect palette(const QRect &room, const QRect &mainFrame)
{
    const int left = leftOfTools(room, mainFrame);
    if (isNarrow(room))
        return {left, room.top(), widthOfInspector(), heightOfUpper(room) - titleBar};
    return {left + oneColumn(), mainFrame.top(), widthOfPalette(room),
            std::min(paletteSize.height(), room.height() * 9 / 10)};
}

QRect beside(const QRect &room, const QRect &frame, const QSize &size)
{
    const bool isRight = room.right() - frame.right() > frame.left() - room.left();
    return {{isRight ? frame.right() + gap : frame.left() - gap - size.width(), frame.top()}, size};
}

} // namespace FirstPlaces
