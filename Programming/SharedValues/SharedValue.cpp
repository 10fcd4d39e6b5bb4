#include "Programming/SharedValues/SharedValue.h"

#include "Basics/ElementIdentifier.h"
#include "Platform/TextFormat.h"

#include <algorithm>

using namespace Platform;

const NotificationName SharedValueNameDidChangeNotification{"SharedValueNameDidChangeNotification"};

const Setting SharedValue::settings[] = {
    {.key = "Identifier",
     .property = {},
     .field = &SharedValue::identifier_,
     .reading = Reading::UnsignedLongLong,
     .required = true},
    {.key = "Name",
     .field = &SharedValue::name_,
     .required = true,
     .maximum = longestName,
     .posts = &SharedValueNameDidChangeNotification},
};

const HolderClass SharedValue::classObject{"SharedValue", &PropertyHolder::classObject, nullptr, settings};

SharedValue::SharedValue() : identifier_(generateIdentifier()) {}

QString SharedValue::description() const
{
    return formatted("%s <%p> i:%llu n:%@ v:%d", classOf().name, static_cast<const void *>(this), identifier_,
                     name_, value_);
}

quint64 SharedValue::resetIdentifier() { return std::exchange(identifier_, generateIdentifier()); }

void SharedValue::setElementValue(qint32 value, const void *context)
{
    const qint32 oldValue = std::exchange(value_, value);
    // Handlers may end observations, their own too.
    std::vector<Observation> observations;
    for (const auto &each : observations_)
        if (auto observation = each.lock())
            observations.push_back(std::move(observation));
    for (const Observation &observation : observations)
        (*observation)(identifier_, oldValue, value, context);
}

SharedValue::Observation SharedValue::addObservation(Handler handler)
{
    std::erase_if(observations_, [](const auto &each) { return each.expired(); });
    auto observation = std::make_shared<const Handler>(std::move(handler));
    observations_.push_back(observation);
    return observation;
}

size_t SharedValue::observationCount() const
{
    return size_t(std::count_if(observations_.begin(), observations_.end(),
                                [](const auto &each) { return !each.expired(); }));
}
