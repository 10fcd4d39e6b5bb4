#include "Editor/Inspector/InspectorWindow.h"

#include <QRadioButton>

/// The generated tests can't know whether a title stands at the right value. The block's own words do.
TEST_F(InspectorWindow, AChoiceDoesWhatItsTitleSays)
{
    const struct {
        const char *className, *popUp, *choice, *blockSays;
    } cases[] = {
        {"ComparatorElement", "Operator", "Greater Than", "Operator: Greater Than"},
        {"ComparatorElement", "Operator", "Less Than or Equal To", "Operator: Less Than or Equal To"},
        {"IntegerQuotientElement", nullptr, "Up", "Rounding Method: ceil"},
        {"IntegerQuotientElement", nullptr, "Down", "Rounding Method: floor"},
        {"AccumulatorElement", nullptr, "Reset", "At Limit: Reset to initial value"},
        {"CursorElement", "The horizontal direction that the cursor will move each the input turns ON",
         "Left", "Horizontal Movement: 0 pixels ←"},
        {"CursorElement", "The vertical direction that the cursor will move each the input turns ON", "Up",
         "Vertical Movement: 0 pixels ↑"},
    };
    for (const auto &[className, popUp, choice, blockSays] : cases) {
        const Item block = make(className);
        select({block});
        if (popUp)
            choose(control<QComboBox>(popUp), control<QComboBox>(popUp).findText(choice));
        else
            control<QRadioButton>(choice).click();
        EXPECT_THAT(block->settingsLines(), testing::Contains(QString(blockSays)));
    }
}

/// The same for boxes of which a block says nothing.
TEST_F(InspectorWindow, ABoxChangesWhatItsTitleSays)
{
    const struct {
        const char *className, *title, *property;
    } cases[] = {
        {"ElementPage", "Reset Before Enabling", "ResetBeforeEnable"},
        {"ElementPage", "Reset Before Disabling", "ResetBeforeDisable"},
        {"IntegerDeltaElement", "Ignore Zero Input", "IgnoreZeroInputs"},
        {"IntegerDeltaElement", "Ignore Large Changes", "IgnoreBigDeltas"},
    };
    for (const auto &[className, title, property] : cases) {
        const Item item = make(className);
        select({item});
        auto &box = control<QCheckBox>(title);
        box.click();
        EXPECT_EQ(valuesOf(item)[property].toBool(), box.isChecked()) << title;
        box.click();
        EXPECT_EQ(valuesOf(item)[property].toBool(), box.isChecked()) << title;
    }
}
