#include "Programming/Timing/TimingElement.h"

#include "Platform/Machine.h"
#include "Programming/Page/ElementPage.h"

#include <QLocale>

#include <cmath>

using namespace Platform;

namespace
{

constexpr double shortestInterval = 0.01;
/// A firing that comes this much before it is due counts as that one.
constexpr double tolerance = 0.01;

/// Seconds that go on evenly, also when somebody sets the clock.
double uptime() { return double(Machine::current().clock().uptime()) / 1e9; }

} // namespace

const ElementClass TimingElement::classObject{
    "TimingElement",
    ActionElement::classObject,
    nullptr,
    {.colors = BlockColors::Logic, .inputs = {binaryPoint}, .outputs = {binaryPoint}}};

double TimingElement::roundedTimingValue(double seconds) { return std::round(seconds * 100) / 100; }

QString TimingElement::secondsText(double seconds)
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(roundedTimingValue(seconds), 'g', 12);
}

void TimingElement::startTimer(double interval)
{
    const double period = interval >= shortestInterval ? interval : shortestInterval;
    const double base = running_ ? nextFiring_ - fireInterval_ : uptime();
    nextFiring_ = base + period;
    fireInterval_ = period;
    running_ = true;
    if (const auto itsPage = page())
        itsPage->registerTimingElement(*this, nextFireDate(), [](ActionElement &block) {
            return static_cast<TimingElement &>(block).timerFired();
        });
}

Moment TimingElement::nextFireDate() const { return now() + nextFiring_ - uptime(); }

void TimingElement::stopTimer()
{
    if (const auto itsPage = page())
        itsPage->unregisterTimingElement(*this);
    running_ = false;
}

void TimingElement::postpone() { nextFiring_ = uptime() + 0.005; }

std::optional<Moment> TimingElement::timerFired()
{
    const double late = uptime() + tolerance - nextFiring_;
    if (late > 0)
        nextFiring_ += std::ceil(late / fireInterval_) * fireInterval_;
    if (handleTimer())
        return nextFireDate();
    running_ = false;
    return {};
}

void TimingElement::determineInitialValue()
{
    abortTimer();
    if (OutputConnection *output = connections().outputAtIndex(0))
        output->changeValueTo(0, false);
}

void TimingElement::willBeAddedToParent(ElementCollection *newParent)
{
    ActionElement::willBeAddedToParent(newParent);
    // Its timer ends here. Were it still ON when undo brings it back, the next press would change nothing.
    if (!newParent)
        TimingElement::determineInitialValue();
}
