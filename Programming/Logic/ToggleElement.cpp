#include "Programming/Logic/ToggleElement.h"

#include "Basics/Localizers.h"

using namespace Platform;
using enum ConnectionType;

const NotificationName ToggleElementChanged{"ToggleElementChanged"};
const NotificationName BooleanLatchElementChanged{"BooleanLatchElementChanged"};

const Setting ResettableElement::settings[] = {
    {.key = "InitialValue", .field = &ResettableElement::initialValue_, .touches = Result, .ownStep = true},
    {.key = "HasResetInput",
     .field = &ResettableElement::hasResetInput_,
     .reading = Reading::Int,
     .touches = Points,
     .ownStep = true},
};

const Setting ToggleElement::settings[] = {
    // Older documents: a reset value meant a reset input.
    {.key = "ResetValue",
     .property = {},
     .field = {&ToggleElement::takeResetValue},
     .reading = Reading::Int,
     .written = false},
};

const ElementClass ResettableElement::classObject{
    "ResettableElement",
    ActionElement::classObject,
    nullptr,
    {.colors = BlockColors::Logic, .outputs = {binaryPoint}, .settings = settings}};
const ElementClass ToggleElement::classObject{"ToggleElement",
                                              ResettableElement::classObject,
                                              makeElement<ToggleElement>,
                                              {.type = "Toggle",
                                               .name = "Toggle",
                                               .icon = "ElementIcon/Toggle",
                                               .settings = settings,
                                               .changed = &ToggleElementChanged}};
const ElementClass BooleanLatchElement::classObject{"BooleanLatchElement",
                                                    ResettableElement::classObject,
                                                    makeElement<BooleanLatchElement>,
                                                    {.type = "BooleanLatch",
                                                     .name = "ON/OFF Latch",
                                                     .icon = "ElementIcon/BooleanLatch",
                                                     .changed = &BooleanLatchElementChanged}};

void ResettableElement::determineInitialValue() { setOutput(initialValue_, false); }

bool ResettableElement::setState(qint32 value, bool actionsEnabled)
{
    if (hasResetInput_ && connections().inputs().back()->value() == 1)
        value = initialValue_;
    return value != output().value() && setOutput(value, actionsEnabled);
}

QStringList ResettableElement::linesWith(KnownText initialValue) const
{
    return ActionElement::settingsLines()
           << localized(initialValue, initialValue_ ? localized("ON") : localized("OFF"))
           << (hasResetInput_ ? localized("Has Reset Input: YES") : localized("Has Reset Input: NO"));
}

bool ToggleElement::takeResetValue(const QVariant &value)
{
    initialValue_ = value.toInt();
    hasResetInput_ = true;
    return true;
}

std::span<const ConnectionRow> ToggleElement::inputRows() const
{
    static constexpr ConnectionRow rows[] = {binaryPoint, resetPoint};
    return std::span(rows).first(hasResetInput_ ? 2 : 1);
}

bool ToggleElement::updateOutputValue(bool actionsEnabled)
{
    const qint32 value = output().value();
    if (!setState(wasTurnedOn(input()) ? value != 1 : value, actionsEnabled))
        return false;
    connections().useUpInputs();
    return true;
}

std::span<const ConnectionRow> BooleanLatchElement::inputRows() const
{
    static constexpr ConnectionRow on{.type = Binary,
                                      .x = 52,
                                      .label = "ON",
                                      .usageToolTip =
                                          "When this connection is turned ON, the output will turn ON"};
    static constexpr ConnectionRow off{.type = Binary,
                                       .x = 128,
                                       .label = "OFF",
                                       .usageToolTip =
                                           "When this connection is turned ON, the output will turn OFF"};
    static constexpr auto at = [](ConnectionRow row, double x) {
        row.x = x;
        return row;
    };
    static constexpr ConnectionRow two[] = {on, off};
    static constexpr ConnectionRow three[] = {
        at(on, 45),
        at(off, 90),
        {.type = Binary, .x = 152, .label = "RESET", .typeToolTip = "RESET Connection"}};
    return hasResetInput_ ? std::span<const ConnectionRow>(three) : two;
}

bool BooleanLatchElement::updateOutputValue(bool actionsEnabled)
{
    const auto isTold = [&](size_t index) { return input(index).value() == 1 && eventBrought(input(index)); };
    return setState(isTold(0) ? 1 : isTold(1) ? 0 : output().value(), actionsEnabled);
}
