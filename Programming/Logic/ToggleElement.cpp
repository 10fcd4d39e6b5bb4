#include "Programming/Logic/ToggleElement.h"

#include "Basics/Localizers.h"
#include "Platform/TextFormat.h"

using namespace Platform;
using enum ConnectionType;

const NotificationName ToggleElementChanged{"ToggleElementChanged"};
const NotificationName BooleanLatchElementChanged{"BooleanLatchElementChanged"};

const Setting ResettableElement::settings[] = {
    {.key = "InitialValue", .field = &ResettableElement::initialValue_, .ownStep = true},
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
    "ResettableElement", ActionElement::classObject, nullptr, {.settings = settings}};
const ElementClass ToggleElement::classObject{"ToggleElement",
                                              ResettableElement::classObject,
                                              makeElement<ToggleElement>,
                                              {.type = "Toggle",
                                               .name = 285,
                                               .icon = "ElementIcon/Toggle",
                                               .colors = BlockColors::Logic,
                                               .settings = settings,
                                               .changed = &ToggleElementChanged}};
const ElementClass BooleanLatchElement::classObject{"BooleanLatchElement",
                                                    ResettableElement::classObject,
                                                    makeElement<BooleanLatchElement>,
                                                    {.type = "BooleanLatch",
                                                     .name = 214,
                                                     .icon = "ElementIcon/BooleanLatch",
                                                     .colors = BlockColors::Logic,
                                                     .changed = &BooleanLatchElementChanged}};

std::span<const ConnectionRow> ResettableElement::outputRows() const
{
    static constexpr ConnectionRow rows[] = {{Binary, 90}};
    return rows;
}

void ResettableElement::determineInitialValue()
{
    connections().outputAtIndex(0)->changeValueTo(initialValue_, false);
}

bool ResettableElement::setOutput(qint32 value, bool actionsEnabled)
{
    if (hasResetInput_ && connections().inputs().back()->value() == 1)
        value = initialValue_;
    OutputConnection &output = *connections().outputAtIndex(0);
    if (value == output.value())
        return false;
    output.changeValueTo(value, actionsEnabled && value != noValue);
    return true;
}

QStringList ResettableElement::linesWithRows(int initialValueRow) const
{
    return ActionElement::settingsLines()
           << formatted(ToolTipLocalizer::stringWithIndex(initialValueRow),
                        ElementLocalizer::stringWithIndex(initialValue_ ? 82 : 81))
           << ToolTipLocalizer::stringWithIndex(initialValueRow + (hasResetInput_ ? 1 : 2));
}

bool ToggleElement::takeResetValue(const QVariant &value)
{
    initialValue_ = value.toInt();
    hasResetInput_ = true;
    return true;
}

std::span<const ConnectionRow> ToggleElement::inputRows() const
{
    static constexpr ConnectionRow rows[] = {
        {Binary, 90}, {.type = Binary, .x = 152, .label = 79, .typeToolTip = 138, .usageToolTip = 139}};
    return std::span(rows).first(hasResetInput_ ? 2 : 1);
}

bool ToggleElement::updateOutputValue(bool actionsEnabled, bool handleInvalid)
{
    const InputConnection &data = *connections().inputAtIndex(0);
    qint32 value = connections().outputAtIndex(0)->value();
    if (data.value() == 1 && previousInputValue_ != 1 && (handleInvalid || data.validValue()))
        value = value == 1 ? 0 : 1;
    previousInputValue_ = data.value();
    if (!setOutput(value, actionsEnabled))
        return false;
    connections().invalidateInputValues();
    return true;
}

std::span<const ConnectionRow> BooleanLatchElement::inputRows() const
{
    static constexpr ConnectionRow on{.type = Binary, .x = 52, .label = 82, .usageToolTip = 149};
    static constexpr ConnectionRow off{.type = Binary, .x = 128, .label = 81, .usageToolTip = 150};
    static constexpr auto at = [](ConnectionRow row, double x) {
        row.x = x;
        return row;
    };
    static constexpr ConnectionRow two[] = {on, off};
    static constexpr ConnectionRow three[] = {
        at(on, 45), at(off, 90), {.type = Binary, .x = 152, .label = 79, .typeToolTip = 138}};
    return hasResetInput_ ? std::span<const ConnectionRow>(three) : two;
}

bool BooleanLatchElement::updateOutputValue(bool actionsEnabled, bool handleInvalid)
{
    const auto turnedOn = [&](size_t index) {
        const InputConnection &input = *connections().inputAtIndex(index);
        return input.value() == 1 && (handleInvalid || input.validValue());
    };
    const qint32 current = connections().outputAtIndex(0)->value();
    return setOutput(turnedOn(0) ? 1 : turnedOn(1) ? 0 : current, actionsEnabled);
}
