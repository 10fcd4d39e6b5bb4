#include "Programming/Timing/DelayElement.h"

#include "Basics/Localizers.h"
#include "Platform/TextFormat.h"

using namespace Platform;

const NotificationName DelayElementDelayChanged{"DelayElementDelayChanged"};

const Setting DelayElement::settings[] = {
    {.key = "Duration",
     .property = "Interval",
     .field = &DelayElement::interval_,
     .minimum = Limit{0},
     .within = 0.0001,
     .touches = Face},
    {.key = "Cancel Action",
     .field = &DelayElement::cancelAction_,
     .minimum = Limit{Cancel, "cancelAction >= DelayElement_Cancel"},
     .maximum = Limit{Continue, "cancelAction <= DelayElement_Continue"}},
};

const ElementClass DelayElement::classObject{"DelayElement",
                                             TimingElement::classObject,
                                             makeElement<DelayElement>,
                                             {.type = "Delay",
                                              .name = 222,
                                              .icon = "ElementIcon/Delay",
                                              .colors = BlockColors::Logic,
                                              .settings = settings,
                                              .changed = &DelayElementDelayChanged}};

bool DelayElement::updateOutputValue(bool actionsEnabled, bool handleInvalid)
{
    const InputConnection &input = *connections().inputAtIndex(0);
    OutputConnection &output = *connections().outputAtIndex(0);
    switch (state_) {
    case State::Idle:
        if (input.value() != 1 || !(handleInvalid || input.validValue()))
            break;
        if (interval_ >= 0.01) {
            startTimer(interval_);
            state_ = State::Timing;
        } else {
            output.changeValueTo(1, actionsEnabled);
            state_ = State::On;
        }
        break;
    case State::Timing:
        if (input.value() == 0 && cancelAction_ == Cancel)
            abortTimer();
        break;
    case State::Expired:
        if (input.value() == 1 || cancelAction_ == Continue)
            output.changeValueTo(1, actionsEnabled);
        state_ = State::On;
        break;
    case State::On:
        if (input.value() == 0) {
            output.changeValueTo(0, actionsEnabled);
            state_ = State::Idle;
        }
        break;
    }
    return true;
}

bool DelayElement::handleTimer()
{
    // In the first sweep the output turns ON; in the second it follows an input that is OFF by now.
    state_ = State::Expired;
    requestPageUpdates(2, false);
    return false;
}

void DelayElement::abortTimer()
{
    TimingElement::abortTimer();
    state_ = State::Idle;
}

void DelayElement::determineInitialValue()
{
    TimingElement::determineInitialValue();
    const qint32 value = connections().inputAtIndex(0)->value();
    connections().outputAtIndex(0)->changeValueTo(value, false);
    state_ = value == 1 ? State::On : State::Idle;
}

void DelayElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue = formatted(ElementLocalizer::stringWithIndex(74), secondsText(interval_));
}

QStringList DelayElement::settingsLines() const
{
    return TimingElement::settingsLines()
           << formatted(ToolTipLocalizer::stringWithIndex(227), secondsText(interval_))
           << ToolTipLocalizer::stringWithIndex(cancelAction_ == Cancel ? 228 : 229);
}
