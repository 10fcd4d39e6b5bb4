#include "Editor/Forms/PropertiesController.h"
#include "Editor/Inspector/Panels/Panels.h"
#include "Kit/BarControl.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Programming/Arithmetic/MappingElements.h"
#include "Programming/Arithmetic/NumberTestElements.h"

using namespace Layout;
using namespace Platform;

namespace Inspector
{

namespace
{

/// Null where several are inspected.
template <class Block>
Block *onlyBlock(const PropertiesController &form)
{
    return form.elements().size() == 1 ? static_cast<Block *>(form.elements().front().get()) : nullptr;
}

/// The bar over the range of the blocks' input. While a thumb is dragged the form only shows its value; the
/// blocks get it at the release.
template <class Block>
class InputBar : public ControlView
{
public:
    InputBar(PropertiesController &controller, const Control &control) : ControlView(controller, control)
    {
        layout_->setDirection(QBoxLayout::TopToBottom);
        layout_->setSpacing(0);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
        addMain(bar_, 0);
        bar_->setAccessibleName(localized("Input"));
        layout_->addLayout(row({Space{gap}, minimum_, stretch, maximum_, Space{gap}}));
        bar_->dragged = [this](int thumb, std::optional<qint64> value, bool isDragging) {
            const Values change = value ? changeFor(thumb, *value) : Values();
            controller_.stopShowing(std::exchange(draggedProperties_, change.keys()));
            if (isDragging) {
                controller_.showInstead(change);
            } else if (value) {
                controller_.finishEditing(); // what is typed next would take back the drag
                controller_.write([&](const Values &) { return change; });
            }
        };
        if (const Block *block = onlyBlock<Block>(controller))
            observations_.observe(*Block::classObject.inputChanged, block,
                                  [this](const Notification &) { marking_.request(); });
    }

    void display(const QVariant &) override
    {
        const BarControl::Content shown = content(controller_.values());
        minimum_->setText(textFromNumber(double(shown.minimum), Number::ElementValue));
        maximum_->setText(textFromNumber(double(shown.maximum), Number::ElementValue));
        bar_->setContent(shown);
        markInput();
    }

protected:
    virtual BarControl::Content content(const Values &values) const = 0;
    /// What dragging the thumb to that value comes to.
    virtual Values changeFor(int thumb, qint64 value) const = 0;

private:
    void markInput()
    {
        if (const Block *block = onlyBlock<Block>(controller_))
            bar_->setCurrentValue(block->inputValue() == noValue ? std::nullopt
                                                                 : std::optional(block->inputValue()));
    }

    BarControl *bar_ = new BarControl;
    QLabel *minimum_ = new QLabel, *maximum_ = new QLabel;
    QStringList draggedProperties_;
    OnceAFrame marking_{[this] { markInput(); }};
    Observations observations_;
};

class RangeControl : public InputBar<AxisLimitElement>
{
public:
    using InputBar::InputBar;

private:
    static constexpr const char *limits[] = {"Lower Limit", "Upper Limit"};

    BarControl::Content content(const Values &values) const override
    {
        BarControl::Content bar{values["MinimumValue"].toInt(), values["MaximumValue"].toInt()};
        const Values last = controller_.subject().valuesOfEach().back();
        for (const int index : {0, 1})
            bar.thumbs.push_back({index, index ? BarControl::Upper : BarControl::Lower,
                                  values.value(limits[index], last[limits[index]]).toInt(),
                                  !values.contains(limits[index])});
        const qint64 lower = bar.thumbs[0].value, upper = bar.thumbs[1].value;
        if (lower <= upper)
            bar.stretches = {{lower, upper}};
        else
            bar.stretches = {{bar.minimum, upper}, {lower, bar.maximum}};
        return bar;
    }

    Values changeFor(int thumb, qint64 value) const override { return {{limits[thumb], qint32(value)}}; }
};

// Calibration

enum Step { Idle, WaitingForCenter, MeasuringRange, WaitingForSave };
/// What the wizard adds to the values of its form.
constexpr auto stepKey = "CalibrationStep";
constexpr auto canCalibrateKey = "CanCalibrate";

/// The blocks' settings, with a stand-in for each that they differ in.
struct Calibration {
    explicit Calibration(const Values &values)
        : lower(values.value("LowerInputLimit", 0).toInt()),
          upper(values.value("UpperInputLimit", 255).toInt()),
          center(values.value("CenterValue", 128).toInt()),
          deadband(values.value("DeadbandSize", 20).toInt()),
          hasCenter(isOn("UseCenterValue")(values)),
          hasDeadband(hasCenter && isOn("UseDeadband")(values))
    {
    }

    qint64 lower, upper, center, deadband;
    bool hasCenter, hasDeadband;
};

/// No limit passes the center, and the center no limit: a dragged one stops there.
Values inOrder(const QString &property, qint64 value, const Values &own)
{
    const Calibration now(own);
    if (property == "CenterValue")
        value = std::max(std::min(value, now.upper), now.lower);
    else if (now.hasCenter)
        value = property == "LowerInputLimit" ? std::min(value, now.center) : std::max(value, now.center);
    return {{property, qint32(value)}};
}

/// The same order, but what the user has typed or checked stands, and the others make room for it.
Values makingRoom(const QString &property, const QVariant &value, Values own)
{
    own[property] = value;
    auto [lower, upper, center, deadband, hasCenter, hasDeadband] = Calibration(own);
    if (!hasCenter)
        return {{property, value}};
    if (property == "LowerInputLimit")
        upper = std::max(lower, upper);
    else if (property == "UpperInputLimit")
        lower = std::min(lower, upper);
    else
        std::tie(lower, upper) = std::minmax({lower, upper, property == "CenterValue" ? center : lower});
    return {{property, value},
            {"LowerInputLimit", qint32(lower)},
            {"UpperInputLimit", qint32(upper)},
            {"CenterValue", qint32(std::clamp(center, lower, upper))}};
}

class MouseAxisControl : public InputBar<AxisCalibElement>
{
public:
    using InputBar::InputBar;

private:
    enum Thumb { LowerRangeLimit, UpperRangeLimit, CenterValue, LowerDeadbandLimit, UpperDeadbandLimit };

    BarControl::Content content(const Values &values) const override
    {
        const auto [lower, upper, center, deadband, hasCenter, hasDeadband] = Calibration(values);
        const int step = values.value(stepKey).toInt();
        BarControl::Content bar{values.value("MinimumInputValue", 0).toInt(),
                                values.value("MaximumInputValue", 255).toInt()};
        if (step == WaitingForCenter)
            return bar;
        bar.stretches = {{bar.minimum, lower - 1, true}, {upper + 1, bar.maximum, true}};
        if (hasDeadband && step != MeasuringRange)
            bar.stretches.insert(bar.stretches.end(), {{lower, std::min(center - deadband - 1, upper)},
                                                       {std::max(center + deadband + 1, lower), upper}});
        else
            bar.stretches.push_back({lower, upper});
        if (step != Idle)
            return bar;

        const auto differs = [&](const char *property) { return !values.contains(property); };
        bar.thumbs = {{LowerRangeLimit, BarControl::Lower, lower, differs("LowerInputLimit"), true},
                      {UpperRangeLimit, BarControl::Upper, upper, differs("UpperInputLimit"), true}};
        if (hasCenter)
            bar.thumbs.push_back({CenterValue, BarControl::Center, center,
                                  differs("CenterValue") || differs("UseCenterValue")});
        if (hasDeadband) {
            const bool isHollow = differs("DeadbandSize") || differs("UseDeadband");
            bar.thumbs.push_back({LowerDeadbandLimit, BarControl::Lower, center - deadband, isHollow});
            bar.thumbs.push_back({UpperDeadbandLimit, BarControl::Upper, center + deadband, isHollow});
        }
        return bar;
    }

    Values changeFor(int thumb, qint64 value) const override
    {
        const Values &now = controller_.values();
        switch (thumb) {
        case LowerRangeLimit:
            return inOrder("LowerInputLimit", value, now);
        case UpperRangeLimit:
            return inOrder("UpperInputLimit", value, now);
        case CenterValue:
            return inOrder("CenterValue", value, now);
        default:
            const qint64 center = Calibration(now).center;
            const qint64 size = thumb == LowerDeadbandLimit ? center - value : value - center;
            return {{"DeadbandSize", qint32(std::max<qint64>(size, 0))}};
        }
    }
};

/// Measures the axis of one wired block. What it finds is only shown until the user saves it.
class CalibrationWizard : public ControlView
{
public:
    CalibrationWizard(PropertiesController &controller, const Control &control)
        : ControlView(controller, control), block_(onlyBlock<AxisCalibElement>(controller))
    {
        layout_->addStretch();
        layout_->addWidget(cancel_);
        addMain(button_, 0);
        controller.showInstead({{canCalibrateKey, canCalibrate()}, {stepKey, Idle}});
        if (!block_)
            return;
        observations_.observe(AxisCalibElementInputChanged, block_,
                              [this](const Notification &) { inputChanged(); });
        observations_.observe(ActionElementConnectionChanged, block_, [this](const Notification &) {
            goTo(Idle); // what was measured may have been another axis
            controller_.showInstead({{canCalibrateKey, canCalibrate()}});
        });
    }

    ~CalibrationWizard() override
    {
        if (step_ != Idle)
            block_->setCalibrating(false);
    }

    void display(const QVariant &) override
    {
        static constexpr KnownText titles[] = {"Start", "Set Center", "Set Range", "Save"};
        button_->setText(localized(titles[step_]));
        button_->setAccessibleName(button_->text());
        cancel_->setVisible(step_ != Idle);
    }

private:
    bool canCalibrate() const { return block_ && block_->isInputConnected(); }

    void doCalibrate()
    {
        if (!canCalibrate())
            return;
        if (step_ == Idle && block_->useCenterValue()) {
            goTo(WaitingForCenter);
        } else if (step_ < MeasuringRange) {
            const qint32 value = block_->inputValue();
            if (value == noValue)
                return;
            lower_ = upper_ = center_ = value;
            goTo(MeasuringRange);
        } else if (step_ == MeasuringRange) {
            goTo(WaitingForSave);
        } else {
            goTo(Idle);
            controller_.write([this](const Values &) { return measured(); });
        }
    }

    Values measured() const
    {
        Values values{{"LowerInputLimit", lower_}, {"UpperInputLimit", upper_}};
        if (block_->useCenterValue())
            values["CenterValue"] = center_;
        return values;
    }

    void goTo(Step step)
    {
        if (std::exchange(step_, step) == step)
            return;
        block_->setCalibrating(step != Idle);
        controller_.stopShowing({"LowerInputLimit", "UpperInputLimit", "CenterValue"});
        controller_.showInstead({{stepKey, step}});
        showMeasured();
    }

    void showMeasured()
    {
        if (step_ >= MeasuringRange)
            controller_.showInstead(measured());
    }

    /// Every value counts, also one that lasts for less than a frame.
    void inputChanged()
    {
        const qint32 value = block_->inputValue();
        if (step_ != MeasuringRange || (value >= lower_ && value <= upper_))
            return;
        (value < lower_ ? lower_ : upper_) = value;
        widening_.request();
    }

    /// Nobody would see why the block's output stands still.
    void hideEvent(QHideEvent *event) override
    {
        if (!event->spontaneous())
            goTo(Idle);
    }

    AxisCalibElement *const block_;
    Step step_ = Idle;
    qint32 lower_ = 0, upper_ = 0, center_ = 0;
    QPushButton *button_ = Widgets::button({}, [this] { doCalibrate(); });
    QPushButton *cancel_ = Widgets::button(localized("Cancel"), [this] { goTo(Idle); });
    OnceAFrame widening_{[this] { showMeasured(); }};
    Observations observations_;
};

QString instructions(const Values &values)
{
    switch (values.value(stepKey).toInt()) {
    case Idle:
        return localized("Click Start to measure the axis as you move it.");
    case WaitingForCenter:
        return localized("Let the axis rest in its center position, then click Set Center.");
    case MeasuringRange:
        return localized("Move the axis all the way to both of its ends, then click Set Range.");
    default:
        return localized("The axis moved from %ld to %ld. Click Save to use these values.",
                         values["LowerInputLimit"].toLongLong(), values["UpperInputLimit"].toLongLong());
    }
}

QString centerNote(const Values &values)
{
    for (const char *key :
         {"CenterValue", "DeadbandSize", "LowerOutputLimit", "UpperOutputLimit", "UseDeadband"})
        if (!values.contains(key) || !values.value("UseCenterValue").toBool())
            return {};
    const Calibration axis(values);
    const qint64 low = values["LowerOutputLimit"].toInt(), high = values["UpperOutputLimit"].toInt();
    const qint64 output = low + (high - low + (high > low ? 1 : -1)) / 2;
    if (axis.hasDeadband && axis.deadband > 0)
        return localized("While the input is between %ld and %ld, the output will remain %ld.",
                         axis.center - axis.deadband, axis.center + axis.deadband, output);
    return localized("While the input is %ld, the output will remain %ld.", axis.center, output);
}

Controls calibrationControls()
{
    const Condition isIdle = isOff(stepKey), hasCenter = isOn("UseCenterValue");
    const auto writing = [](const char *property) {
        return [=](const QVariant &value, const Values &own) { return makingRoom(property, value, own); };
    };
    const auto inputValue = [=](KnownText label, const char *property, KnownText toolTip,
                                const Condition &enabledWhen = {}) {
        return Control{.label = label,
                       .property = property,
                       .kind = elementValue,
                       .toolTip = toolTip,
                       .enabledWhen = enabledWhen,
                       .write = writing(property)};
    };
    return {
        {{}, nullptr, custom<MouseAxisControl>()},

        {{}, nullptr, Tab{"Limits"}, {}, isIdle},
        inputValue("Lowest Input", "LowerInputLimit",
                   "The lowest input value that this block expects to receive"),
        inputValue("Highest Input", "UpperInputLimit",
                   "The highest input value that this block expects to receive"),
        {"Lowest Output", "LowerOutputLimit", elementValue,
         "The lowest output value that this block should generate"},
        {"Highest Output", "UpperOutputLimit", elementValue,
         "The highest output value that this block should generate"},

        {{}, nullptr, Tab{"Center"}, {}, isIdle},
        {.label = {},
         .property = "UseCenterValue",
         .kind = CheckBox{"Use a Center Position"},
         .toolTip = "Check this box to use the center position of the axis",
         .write = writing("UseCenterValue")},
        inputValue("Center", "CenterValue",
                   "The input value that this block receives when the axis is in its center position",
                   hasCenter),
        // There is no dead band without a center.
        {.label = {},
         .property = "UseDeadband",
         .kind = CheckBox{"Use a Deadband"},
         .toolTip = "Check this box to use a deadband around the center position of the axis",
         .enabledWhen = hasCenter,
         .read = [](const Values &own) { return Calibration(own).hasDeadband; },
         .write =
             [](const QVariant &isUsed, const Values &own) {
                 Values changes{{"UseDeadband", isUsed}};
                 if (isUsed.toBool() && !own["UseCenterValue"].toBool())
                     changes.insert(makingRoom("UseCenterValue", true, own));
                 return changes;
             }},
        {"Deadband", "DeadbandSize", elementValue,
         "Defines how close to the center value the input value must be for the axis to be considered "
         "\"centered\"",
         [](const Values &values) { return Calibration(values).hasDeadband; }},
        {{}, nullptr, Remark{centerNote}},

        {{}, nullptr, Tab{"Calibrate"}, {}, {}, isOn(canCalibrateKey)},
        {{}, nullptr, Remark{instructions}},
        {{}, nullptr, custom<CalibrationWizard>(), "Calibrate the minimum, maximum, and center values"},
    };
}

} // namespace

std::vector<Panel> axisPanels()
{
    return {
        {"AxisLimitPropertiesController",
         {"AxisLimitElement"},
         {{{}, nullptr, custom<RangeControl>()},
          {"Lower Limit", "Lower Limit", elementValue, "The lower limit of the range"},
          {"Upper Limit", "Upper Limit", elementValue, "The upper limit of the range"},
          reportChangesOnly()}},
        {"AxisCalibPropertiesController", {"AxisCalibElement"}, calibrationControls()},
    };
}

} // namespace Inspector
