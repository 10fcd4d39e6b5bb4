#include "Programming/Output/CursorElement.h"

#include "Basics/Localizers.h"
#include "Platform/TextFormat.h"

#include <cmath>

using namespace Platform;

const NotificationName CursorElementChanged{"CursorElementChanged"};

const Setting CursorElement::settings[] = {
    {.key = "Action", .field = &CursorElement::action_, .touches = Face | Effect},
    {.key = "OffAction", .field = &CursorElement::offAction_, .touches = Effect},
    {.key = "XMagnitude", .field = &CursorElement::xMagnitude_, .touches = Face | Effect},
    {.key = "YMagnitude", .field = &CursorElement::yMagnitude_, .touches = Face | Effect},
    {.key = "XDirection",
     .field = {&CursorElement::direction<&CursorElement::xDirection_>,
               &CursorElement::changeDirection<&CursorElement::xDirection_>},
     .reading = Reading::Int,
     .touches = Face | Effect},
    {.key = "YDirection",
     .field = {&CursorElement::direction<&CursorElement::yDirection_>,
               &CursorElement::changeDirection<&CursorElement::yDirection_>},
     .reading = Reading::Int,
     .touches = Face | Effect},
    {.key = "X Location", .field = &CursorElement::xLocation_, .touches = Face | Effect},
    {.key = "Y Location", .field = &CursorElement::yLocation_, .touches = Face | Effect},
    {.key = "MinimumX", .field = &CursorElement::minimumX_, .touches = Effect},
    {.key = "MinimumY", .field = &CursorElement::minimumY_, .touches = Effect},
    {.key = "MaximumX", .field = &CursorElement::maximumX_, .touches = Effect},
    {.key = "MaximumY", .field = &CursorElement::maximumY_, .touches = Effect},
    {.key = "Corner",
     .field = &CursorElement::corner_,
     .minimum = Limit{WindowPointerTask::TopLeft},
     .maximum = Limit{WindowPointerTask::TopRight},
     .touches = Face | Effect},
    {.key = "UseWindowName", .field = &CursorElement::useWindowName_, .touches = Effect},
    {.key = "WindowName", .field = &CursorElement::windowName_, .touches = Effect},
};

const ElementClass CursorElement::classObject{"CursorElement",
                                              OutputElement::classObject,
                                              makeElement<CursorElement>,
                                              {.type = "Cursor",
                                               .name = 221,
                                               .icon = "ElementIcon/Cursor",
                                               .colors = BlockColors::Output,
                                               .settings = settings,
                                               .changed = &CursorElementChanged}};

void CursorElement::normalizeDeltaWidthMagnitudeAndRelativeDirection()
{
    normalize("XMagnitude", xMagnitude_, "XDirection", xDirection_);
}

void CursorElement::normalizeDeltaHeightMagnitudeAndRelativeDirection()
{
    normalize("YMagnitude", yMagnitude_, "YDirection", yDirection_);
}

void CursorElement::normalize(const QString &magnitudeKey, qint32 magnitude, const QString &directionKey,
                              qint32 direction)
{
    if (magnitude < 0)
        setProperties({{magnitudeKey, -qint64(magnitude)}, {directionKey, -direction}});
}

void CursorElement::buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const
{
    const auto task = move();
    if (!task)
        return;
    CorvaneTask there;
    if (offAction_ == ReturnCursor) {
        RelativePointerTask distance;
        if (const auto *relative = std::get_if<RelativePointerTask>(&*task))
            distance = {-relative->dx, -relative->dy};
        CorvaneTask back;
        back.addDesktopTask(ReturnPointerTask{origin_, distance});
        offTaskList = {back};
        there.addDesktopTask(RememberPointerTask{origin_});
    }
    there.addDesktopTask(*task);
    onTaskList = {there};
}

std::optional<VirtualDesktopTask> CursorElement::move() const
{
    const qint16 x = nearestTaskNumber(xLocation_);
    const qint16 y = nearestTaskNumber(yLocation_);
    switch (action_) {
    case Relative:
        return RelativePointerTask{nearestTaskNumber(double(xMagnitude_) * xDirection_),
                                   nearestTaskNumber(double(yMagnitude_) * yDirection_)};
    case Absolute:
        return AbsolutePointerTask{x,
                                   y,
                                   nearestTaskNumber(minimumX_),
                                   nearestTaskNumber(maximumX_),
                                   nearestTaskNumber(minimumY_),
                                   nearestTaskNumber(maximumY_)};
    case InWindow:
        // An empty name would stand for the window in front.
        if (useWindowName_ && windowName_.isEmpty())
            return {};
        return WindowPointerTask{x, y, qint16(corner_), useWindowName_ ? windowName_ : QString()};
    default:
        return {};
    }
}

namespace
{

const char *horizontalArrow(qint32 direction) { return direction < 0 ? "←" : "→"; }
const char *verticalArrow(qint32 direction) { return direction < 0 ? "↑" : "↓"; }

} // namespace

void CursorElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    const qint64 x = std::llround(xLocation_);
    const qint64 y = std::llround(yLocation_);
    if (action_ == Relative)
        builder.backgroundPrimaryValue =
            formatted(ElementLocalizer::stringWithIndex(65), xMagnitude_, horizontalArrow(xDirection_),
                      yMagnitude_, verticalArrow(yDirection_));
    else if (action_ == Absolute)
        builder.backgroundPrimaryValue = formatted(ElementLocalizer::stringWithIndex(66), x, y);
    else
        builder.backgroundPrimaryValue = formatted(ElementLocalizer::stringWithIndex(67), x, y,
                                                   ElementLocalizer::stringWithIndex(68 + corner_));
}

QStringList CursorElement::settingsLines() const
{
    const auto line = [](int row, const auto &...values) {
        return formatted(ToolTipLocalizer::stringWithIndex(row), values...);
    };
    QStringList lines = OutputElement::settingsLines();
    if (action_ == Relative) {
        lines << line(198) << line(199, xMagnitude_, horizontalArrow(xDirection_))
              << line(200, yMagnitude_, verticalArrow(yDirection_));
    } else {
        lines << line(action_ == Absolute ? 197 : 206) << line(201, std::llround(xLocation_))
              << line(202, std::llround(yLocation_));
        if (action_ == Absolute)
            lines << line(203, minimumX_, maximumX_) << line(204, minimumY_, maximumY_);
        else
            lines << line(corner_ == WindowPointerTask::TopLeft ? 210 : 206 + corner_);
    }
    return lines << line(offAction_ == ReturnCursor ? 212 : 211);
}
