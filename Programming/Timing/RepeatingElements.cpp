#include "Basics/ProgramRole.h"
#include "Output/VirtualDesktop/VirtualDesktop.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Timing/TimingElement.h"

#include <algorithm>
#include <cmath>

using namespace Platform;

namespace
{

const NotificationName RepeaterElementChanged{"RepeaterElementChanged"};
const NotificationName StrobeElementChanged{"StrobeElementChanged"};

constexpr int mostPerSecond = 30;

/// Base of the blocks that turn their output ON and OFF in equal halves. The timer ends a half, and the sweep
/// that it asks for begins the next.
class PulseTrainElement : public TimingElement
{
protected:
    enum class Phase { Idle, InHalf, HalfEnded };

    bool start(double period, bool actionsEnabled)
    {
        startTimer(period / 2);
        return beginHalf(actionsEnabled);
    }
    /// Begins the next half when one has ended.
    bool goOn(bool actionsEnabled) { return phase_ == Phase::HalfEnded && beginHalf(actionsEnabled); }
    bool stop(bool actionsEnabled)
    {
        abortTimer();
        return output().value() != 0 && setOutput(0, actionsEnabled);
    }
    Phase phase() const { return phase_; }

    void abortTimer() override
    {
        TimingElement::abortTimer();
        phase_ = Phase::Idle;
    }
    bool handleTimer() override
    {
        // What is typed more slowly than it repeats would go on for long after its key was let go.
        if (!output().value() && VirtualDesktop::sharedVirtualDesktop().isBehind()) {
            postpone();
        } else if (phase_ == Phase::InHalf) {
            phase_ = Phase::HalfEnded;
            requestPageUpdates();
        }
        return true;
    }

private:
    bool beginHalf(bool actionsEnabled)
    {
        phase_ = Phase::InHalf;
        setOutput(!output().value(), actionsEnabled);
        carryHeardValue();
        return true;
    }

    Phase phase_ = Phase::Idle;
};

} // namespace

/// Turns its output ON and OFF for as long as its input is ON.
class RepeaterElement : public PulseTrainElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override
    {
        const qint32 value = input().value();
        if (phase() == Phase::Idle) {
            if (!isTriggered() || timerPeriod_ <= 0)
                return false;
            // An application that it repeats for may run since before the start. In the editor nothing is to
            // type only because that was opened.
            start(timerPeriod_, actionsEnabled);
            if (!isEvent() && programRole() == ProgramRole::Helper && !feedingPress())
                page()->endSilenceOf(*this);
            return true;
        }
        return value == 0 ? stop(actionsEnabled) : value == 1 && goOn(actionsEnabled);
    }

    bool initWithDictionary(const QVariantMap &dictionary) override
    {
        // The other two are written for older versions.
        QVariantMap deciding = dictionary;
        if (deciding.contains("RepeaterValue"))
            for (const char *older : {"Repeats Per Second", "DisplaySecondsPerRepeat"})
                deciding.remove(older);
        return TimingElement::initWithDictionary(deciding);
    }

    bool doChange(const QString &property, const QVariant &value) override
    {
        if (property != "RepeaterElementProperty_RepeaterMagnitude")
            return TimingElement::doChange(property, value);
        const double typed = doubleValue(value).value_or(0);
        return TimingElement::doChange("RepeaterElementProperty_TimerPeriod",
                                       displaySecondsPerRepeat_ ? typed : inverse(typed));
    }

    QStringList settingsLines() const override
    {
        return TimingElement::settingsLines()
               << localized(displaySecondsPerRepeat_ ? KnownText("Rate: %@ seconds between repeats")
                                                     : KnownText("Rate: %@ repeats per second"),
                            secondsText(displayMagnitude().toDouble()));
    }

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override
    {
        builder.backgroundPrimaryValue = localized(
            displaySecondsPerRepeat_ ? KnownText("Auto-Repeater  %@ s") : KnownText("Auto-Repeater  %@ / s"),
            secondsText(displayMagnitude().toDouble()));
    }

private:
    static const Setting settings[];
    /// Less than this is 0, which in both units means that nothing repeats.
    static constexpr double least = 0.0001;
    static double inverse(double value) { return value < least ? 0 : 1 / value; }
    static double limited(double period)
    {
        return period < least ? 0 : std::max(period, 1.0 / mostPerSecond);
    }

    QVariant timerPeriod() const { return timerPeriod_; }
    bool changeTimerPeriodTo(const QVariant &value)
    {
        const double period = limited(value.toDouble());
        if (std::abs(period - timerPeriod_) < least)
            return false;
        timerPeriod_ = period;
        return true;
    }
    QVariant repeatsPerSecond() const { return inverse(timerPeriod_); }
    bool takeRepeatsPerSecond(const QVariant &value)
    {
        const double period = inverse(value.toDouble());
        timerPeriod_ = period > 0 ? limited(std::max(period, least)) : 0;
        return true;
    }
    QVariant displayMagnitude() const
    {
        return displaySecondsPerRepeat_ ? timerPeriod() : repeatsPerSecond();
    }
    /// The sign tells the unit, also that of a zero.
    QVariant repeaterValue() const { return displaySecondsPerRepeat_ ? -timerPeriod_ : repeatsPerSecond(); }
    bool takeRepeaterValue(const QVariant &value)
    {
        displaySecondsPerRepeat_ = std::signbit(value.toDouble());
        if (!displaySecondsPerRepeat_)
            return takeRepeatsPerSecond(value);
        timerPeriod_ = limited(-value.toDouble());
        return true;
    }

    double timerPeriod_ = 1;
    bool displaySecondsPerRepeat_ = false;
};

const Setting RepeaterElement::settings[] = {
    {.key = "RepeaterValue",
     .property = {},
     .field = {&RepeaterElement::repeaterValue, &RepeaterElement::takeRepeaterValue},
     .reading = Reading::Double},
    {.key = "Repeats Per Second",
     .property = {},
     .field = {&RepeaterElement::repeatsPerSecond, &RepeaterElement::takeRepeatsPerSecond},
     .reading = Reading::Double},
    {.key = "DisplaySecondsPerRepeat",
     .property = "RepeaterElementProperty_DisplaySecondsPerRepeat",
     .field = &RepeaterElement::displaySecondsPerRepeat_,
     .touches = Face},
    {.property = "RepeaterElementProperty_TimerPeriod",
     .field = {&RepeaterElement::timerPeriod, &RepeaterElement::changeTimerPeriodTo},
     .reading = Reading::Double,
     .within = least,
     .touches = Face},
    {.property = "RepeaterElementProperty_RepeaterMagnitude",
     .field = {&RepeaterElement::displayMagnitude},
     .within = least},
};

const ElementClass RepeaterElement::classObject{"RepeaterElement",
                                                TimingElement::classObject,
                                                makeElement<RepeaterElement>,
                                                {.type = "Auto-Repeater",
                                                 .name = "Auto-Repeater",
                                                 .icon = "ElementIcon/Repeater",
                                                 .settings = settings,
                                                 .changed = &RepeaterElementChanged}};

/// Repeats as often in a second as its input says. Documents hold the settings of its base, which it ignores.
class RateElement : public RepeaterElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override
    {
        const qint32 rate = std::min(input().value(), mostPerSecond);
        const bool isOtherRate = rate != std::exchange(previousInput_, rate);
        if (phase() == Phase::Idle)
            return rate > 0 && input().isFresh() && start(1.0 / rate, actionsEnabled);
        if (rate <= 0)
            return stop(actionsEnabled);
        if (isOtherRate)
            startTimer(0.5 / rate);
        return goOn(actionsEnabled);
    }

    QStringList settingsLines() const override { return {}; }

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override
    {
        ActionElement::updateImageBuilder(builder);
    }

private:
    qint32 previousInput_ = 0;
};

const ElementClass RateElement::classObject{
    "RateElement",
    RepeaterElement::classObject,
    makeElement<RateElement>,
    {.type = "Rate", .name = "Rate", .icon = "ElementIcon/Rate", .inputs = {integerPoint}}};

/// Sends as many pulses as its input says, after those that it still owes.
class StrobeElement : public PulseTrainElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override
    {
        const qint32 value = input().value();
        const bool isOtherValue = value != std::exchange(previousInputValue_, value);
        if (strobesPerSecond_ < 0.01) {
            strobeCount_ = 0;
            return phase() != Phase::Idle && stop(actionsEnabled);
        }
        if (value > 0 && (isOtherValue || reportAll_) && eventBrought(input())) {
            strobeCount_ += quint64(value);
            page()->endSilenceOf(*this);
        }

        if (phase() == Phase::InHalf || output().value())
            return goOn(actionsEnabled);
        if (!strobeCount_)
            return phase() != Phase::Idle && stop(actionsEnabled);
        --strobeCount_;
        return phase() == Phase::Idle ? start(1 / strobesPerSecond_, actionsEnabled) : goOn(actionsEnabled);
    }

    void determineInitialValue() override
    {
        strobeCount_ = 0;
        TimingElement::determineInitialValue();
    }

    /// Who had asked for the rest has gone. Only when the page rests it is still to come.
    void letGo() override
    {
        if (isEnabled())
            strobeCount_ = 0;
    }

    QStringList settingsLines() const override
    {
        return TimingElement::settingsLines()
               << localized("Strobe Rate: %@ / sec", secondsText(strobesPerSecond_))
               << (reportAll_ ? localized("Report: All input values")
                              : localized("Report: New input values"));
    }

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override
    {
        builder.backgroundPrimaryValue = localized("Strobe  %@ / sec", secondsText(strobesPerSecond_));
    }

private:
    static const Setting settings[];
    double strobesPerSecond_ = 10;
    bool reportAll_ = false;
    qint32 previousInputValue_ = 0;
    quint64 strobeCount_ = 0;
};

const Setting StrobeElement::settings[] = {
    {.key = "StrobesPerSecond",
     .field = &StrobeElement::strobesPerSecond_,
     .maximum = Limit{mostPerSecond},
     .within = 0.0001,
     .touches = Face},
    {.key = "StrobeElement_ReportAll", .field = &StrobeElement::reportAll_},
};

const ElementClass StrobeElement::classObject{"StrobeElement",
                                              TimingElement::classObject,
                                              makeElement<StrobeElement>,
                                              {.type = "Strobe",
                                               .name = "Strobe",
                                               .icon = "ElementIcon/Strobe",
                                               .inputs = {integerPoint},
                                               .settings = settings,
                                               .changed = &StrobeElementChanged}};

/// Sends the same value four times a second while its input is ON, for trying what other blocks make of that.
template <qint32 repeatedValue>
class TestRepeatingElement : public TimingElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override
    {
        if (!isRunning()) {
            if (!isTriggered())
                return false;
            startTimer(0.25);
        } else if (input().value() == 0) {
            stopTimer();
            return setOutput(0, actionsEnabled);
        }
        return input().value() == 1 && setOutput(repeatedValue, actionsEnabled);
    }

protected:
    bool handleTimer() override
    {
        requestPageUpdates();
        return true;
    }
};

using TestRepeatingBooleanElement = TestRepeatingElement<1>;
using TestRepeatingNumberElement = TestRepeatingElement<21>;

template <>
const ElementClass TestRepeatingBooleanElement::classObject{"TestRepeatingBooleanElement",
                                                            TimingElement::classObject,
                                                            makeElement<TestRepeatingBooleanElement>,
                                                            {.type = "TestRepeatingBooleanElement",
                                                             .name = "TestRepeatingBooleanElement",
                                                             .icon = "ElementIcon/Repeater"}};
template <>
const ElementClass TestRepeatingNumberElement::classObject{"TestRepeatingNumberElement",
                                                           TimingElement::classObject,
                                                           makeElement<TestRepeatingNumberElement>,
                                                           {.type = "TestRepeatingNumberElement",
                                                            .name = "TestRepeatingNumberElement",
                                                            .icon = "ElementIcon/Repeater",
                                                            .outputs = {integerPoint}}};
