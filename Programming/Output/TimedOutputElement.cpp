#include "Programming/Output/TimedOutputElement.h"

#include "Basics/Localizers.h"
#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Programming/Timing/TimingElement.h"

#include <algorithm>
#include <cmath>

using namespace Platform;

const NotificationName TimedOutputElementChanged{"TimedOutputElementChanged"};

namespace
{
constexpr double sameSpeed = 0.0001;
constexpr double longestPause = 10'000; ///< milliseconds; all other output waits meanwhile
} // namespace

const Setting TimedOutputElement::settings[] = {
    {.key = "Limit Key Speed", .field = &TimedOutputElement::limitKeySpeed_, .touches = Effect},
    {.key = "Keys Per Second",
     .field = {&TimedOutputElement::keysPerSecond, &TimedOutputElement::changeKeysPerSecond},
     .reading = Reading::Double,
     .within = sameSpeed,
     .touches = Effect},
};

const ElementClass TimedOutputElement::classObject{
    "TimedOutputElement",
    OutputElement::classObject,
    nullptr,
    {.settings = settings, .changed = &TimedOutputElementChanged}};

TimedOutputElement::TimedOutputElement()
{
    observations_.observe(KeyboardLayoutControllerKeyboardLayoutChanged, [this](const Notification &) {
        rebuildTaskLists(); // other characters are missing now, and other keys begin one
        redraw();
        post(TimedOutputElementChanged, this);
    });
}

bool TimedOutputElement::changeKeysPerSecond(const QVariant &value)
{
    const double speed = std::min(highestSpeed, doubleValue(value).value_or(0));
    if (std::abs(speed - keysPerSecond_) <= sameSpeed)
        return false;
    keysPerSecond_ = speed;
    return true;
}

double TimedOutputElement::millisecondsPerKey() const
{
    return limitKeySpeed_ && keysPerSecond_ > 0 ? std::min(longestPause, 1000 / keysPerSecond_) : 0;
}

QStringList TimedOutputElement::typingLines(const TypingTexts &texts, const QString &onKeys,
                                            const QString &offKeys) const
{
    return OutputElement::settingsLines()
           << localized(texts.on, onKeys) << localized(texts.off, offKeys)
           << (limitKeySpeed_ ? localized(texts.limited, TimingElement::secondsText(keysPerSecond_))
                              : localized(texts.unlimited));
}
