#include "Devices/Controls/HIDGroupElementValue.h"

#include <algorithm>

using namespace Platform;

const Class HIDGroupElementValue::classObject{"HIDGroupElementValue", &ActivitySourceValue::classObject};

HIDGroupElementValue::~HIDGroupElementValue()
{
    for (const Member &member : members_)
        member.value->setDelegate(nullptr);
}

void HIDGroupElementValue::useOnElementTypes(const ElementTypes &on, const ElementTypes &off)
{
    const bool wasRunning = running_;
    stopEvents();
    for (const Member &member : members_)
        member.value->setDelegate(nullptr);
    members_.clear();
    for (const auto &[elementTypes, isWantedOn] : {std::pair(&on, true), std::pair(&off, false)})
        for (const auto &elementType : *elementTypes)
            if (const auto value =
                    HIDElementValue::hidElementValueWithElement(elementType, activitySource())) {
                value->setDelegate(this);
                members_.push_back({value, isWantedOn});
            }
    if (wasRunning)
        startEvents();
}

bool HIDGroupElementValue::startEvents()
{
    running_ =
        std::ranges::all_of(members_, [](const Member &member) { return member.value->startEvents(); });
    if (!running_)
        stopEvents();
    else if (lookAtMembers())
        currentValue_ = isRuleMet();
    return running_;
}

void HIDGroupElementValue::stopEvents()
{
    for (const Member &member : members_)
        member.value->stopEvents();
    running_ = false;
}

qint64 HIDGroupElementValue::currentValue()
{
    if (!running_ && lookAtMembers())
        currentValue_ = isRuleMet();
    return currentValue_;
}

void HIDGroupElementValue::activitySourceValueDidChange(ActivitySourceValue &, qint64, qint64)
{
    lookAtMembers();
    changeCurrentValueTo(isRuleMet());
}

void HIDGroupElementValue::activitySourceValueDidSettle(ActivitySourceValue &)
{
    lookAtMembers();
    settleTo(isRuleMet());
}

/// Answers whether any has changed.
bool HIDGroupElementValue::lookAtMembers()
{
    bool changed = false;
    for (Member &member : members_) {
        const bool isOn = member.value->currentValue() != 0;
        changed |= std::exchange(member.isOn, isOn) != isOn;
    }
    return changed;
}

bool HIDGroupElementValue::isRuleMet() const
{
    const auto isAsWanted = [](const Member &member) { return member.isOn == member.isWantedOn; };
    return requireAllValues_ ? std::ranges::all_of(members_, isAsWanted)
                             : std::ranges::any_of(members_, isAsWanted);
}
