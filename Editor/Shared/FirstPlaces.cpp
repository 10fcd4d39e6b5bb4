#include "Editor/Shared/FirstPlaces.h"

#include <algorithm>

namespace FirstPlaces
{

namespace
{

constexpr QSize mainSize{1080, 788}, inspectorSize{272, 450}, paletteSize{256, 640};
constexpr int narrowestMain = 800, lowestPalette = 296, gap = 12, titleBar = 36;
constexpr int oneColumn = gap + inspectorSize.width(), twoColumns = oneColumn + gap + paletteSize.width();

bool isNarrow(const QRect &room) { return room.width() < narrowestMain + twoColumns + gap; }

int widthOfTools(const QRect &room) { return (isNarrow(room) ? oneColumn : twoColumns) + gap; }

/// Where the main window leaves too little room, they cover a part of it rather than each other.
int leftOfTools(const QRect &room, const QRect &mainFrame)
{
    return std::min(mainFrame.right(), room.right() - widthOfTools(room)) + gap;
}

/// Where the upper of the two ends, which is the palette.
int heightOfUpper(const QRect &room) { return std::max(room.height() / 2, lowestPalette + titleBar); }

} // namespace

QRect mainWindow(const QRect &room)
{
    // With less than this no two blocks fit side by side, and it is better to be covered in part.
    constexpr int leastUseful = 640;
    const int free = room.width() - widthOfTools(room);
    const int width = free < leastUseful ? room.width() * 9 / 10 : free;
    const QSize size = mainSize.boundedTo({width, room.height() * 9 / 10});
    return {room.topLeft() + QPoint((width - size.width()) / 2, (room.height() - size.height()) / 3), size};
}

QRect inspector(const QRect &room, const QRect &mainFrame)
{
    const int left = leftOfTools(room, mainFrame);
    if (isNarrow(room))
        return {left, room.top() + heightOfUpper(room), inspectorSize.width(),
                room.height() - heightOfUpper(room) - titleBar};
    const int bottom = std::min(mainFrame.bottom(), room.bottom()) - titleBar;
    return {{left, std::max(bottom - inspectorSize.height(), room.top())}, inspectorSize};
}

QRect palette(const QRect &room, const QRect &mainFrame)
{
    const int left = leftOfTools(room, mainFrame);
    if (isNarrow(room))
        return {left, room.top(), inspectorSize.width(), heightOfUpper(room) - titleBar};
    return {{left + oneColumn, mainFrame.top()}, paletteSize.boundedTo(room.size() * 0.9)};
}

} // namespace FirstPlaces
