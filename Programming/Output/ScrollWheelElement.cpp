#include "Programming/Output/ScrollWheelElement.h"

#include "Basics/Localizers.h"
#include "Platform/TextFormat.h"

using namespace Platform;

const NotificationName ScrollWheelElementChanged{"ScrollWheelElementChanged"};

const Setting ScrollWheelElement::settings[] = {
    {.key = "Wheel Index",
     .field = &ScrollWheelElement::index_,
     .minimum = Limit{Vertical},
     .maximum = Limit{Third},
     .touches = Face | Effect},
    {.key = "Wheel Direction",
     .field = &ScrollWheelElement::direction_,
     .minimum = Limit{Up},
     .maximum = Limit{Down},
     .touches = Face | Effect},
    {.key = "Movement", .field = &ScrollWheelElement::movement_, .touches = Face | Effect},
};

const ElementClass ScrollWheelElement::classObject{"ScrollWheelElement",
                                                   OutputElement::classObject,
                                                   makeElement<ScrollWheelElement>,
                                                   {.type = "Scroll Wheel",
                                                    .name = "Scroll Wheel",
                                                    .icon = "ElementIcon/ScrollWheel",
                                                    .settings = settings,
                                                    .changed = &ScrollWheelElementChanged}};

void ScrollWheelElement::buildCorvaneTasks(TaskLists &onTaskList, TaskLists &) const
{
    const qint16 steps = nearestTaskNumber(direction_ == Up ? double(movement_) : -double(movement_));
    CorvaneTask taskList;
    taskList.addDesktopTask(ScrollWheelTask{.deltaAxis1 = index_ == Vertical ? steps : qint16(0),
                                            .deltaAxis2 = index_ == Horizontal ? steps : qint16(0),
                                            .deltaAxis3 = index_ == Third ? steps : qint16(0)});
    onTaskList = {taskList};
}

void ScrollWheelElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    static constexpr const char *arrows[][2] = {{"↑", "↓"}, {"←", "→"}, {"↑", "↓"}};
    static constexpr KnownText wheels[] = {"Vertical Wheel", "Horizontal Wheel", "Third Wheel"};
    builder.backgroundPrimaryValue = localized(wheels[index_]);
    builder.backgroundTertiaryValue = QString(arrows[index_][direction_]) + " " + QString::number(movement_);
}

QStringList ScrollWheelElement::settingsLines() const
{
    static constexpr KnownText movements[][2] = {{"Movement: Up %ld", "Movement: Down %ld"},
                                                 {"Movement: Left %ld", "Movement: Right %ld"}};
    return OutputElement::settingsLines()
           << (index_ == Vertical     ? localized("Scroll Wheel: Vertical")
               : index_ == Horizontal ? localized("Scroll Wheel: Horizontal")
                                      : localized("Third Wheel"))
           << localized(movements[index_ == Horizontal][direction_], movement_);
}
