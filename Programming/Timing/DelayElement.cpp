#include "Programming/Timing/DelayElement.h"

#include "Basics/Localizers.h"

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
                                              .name = "Delay",
                                              .icon = "ElementIcon/Delay",
                                              .settings = settings,
                                              .changed = &DelayElementDelayChanged}};

bool DelayElement::updateOutputValue(bool actionsEnabled)
{
    switch (state_) {
    case State::Idle:
        if (input().value() != 1)
            break;
        // What turns ON because the page comes to rest is nothing to wait after.
        if (interval_ >= 0.01 && (isEvent() || isEnabled())) {
            startTimer(interval_);
            state_ = State::Timing;
        } else {
            setOutput(1, actionsEnabled);
            state_ = State::On;
        }
        break;
    case State::Timing:
        if (input().value() == 0 && cancelAction_ == Cancel)
            abortTimer();
        break;
    case State::Expired:
        state_ = State::Idle;
        if (input().value() == 0 && cancelAction_ == Cancel)
            break;
        setOutput(1, actionsEnabled);
        state_ = State::On;
        break;
    case State::On:
        if (const bool isOn = input().value() != 0; isOn != output().value())
            setOutput(isOn, actionsEnabled);
        if (input().value() == 0)
            state_ = State::Idle;
        break;
    }
    return true;
}

bool DelayElement::handleTimer()
{
    state_ = State::Expired;
    requestPageUpdates(3); // the input may be OFF by the second sweep, and ON again by the third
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
    const qint32 value = input().value();
    setOutput(value, false);
    state_ = value == 1 ? State::On : State::Idle;
}

void DelayElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue = localized("Delay    %@ s", secondsText(interval_));
}

QStringList DelayElement::settingsLines() const
{
    return TimingElement::settingsLines()
           << localized("Delay Duration: %@ s", secondsText(interval_))
           << (cancelAction_ == Cancel ? localized("OFF Action: Cancel Delay")
                                       : localized("OFF Action: Continue Delay"));
}
