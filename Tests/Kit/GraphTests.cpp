#include "Kit/VXGraphView.h"
#include "Kit/VXSlider.h"

#include <QTest>

#include <gtest/gtest.h>

TEST(GraphTest, StepsAreRoundAndAboutAHundredPoints)
{
    using Steps = VXGraphView::Steps;
    EXPECT_EQ(VXGraphView::stepsFor(300, 40), (Steps{15, 4}));
    EXPECT_EQ(VXGraphView::stepsFor(400, 1000), (Steps{250, 5}));
    EXPECT_EQ(VXGraphView::stepsFor(200, 1000), (Steps{500, 4}));
    EXPECT_EQ(VXGraphView::stepsFor(500, 1), (Steps{1, 4}));
}

TEST(GraphTest, ASliderStandsOnlyOnItsMarks)
{
    VXSlider slider({{0, "Own"}, {4, {}}, {5, {}}});
    for (const auto &[key, value] :
         {std::pair(Qt::Key_Right, 4), {Qt::Key_Right, 5}, {Qt::Key_Left, 4}, {Qt::Key_Left, 0}}) {
        QTest::keyClick(&slider, key);
        EXPECT_EQ(slider.value(), value);
    }
    slider.setSliderDown(true);
    for (const auto &[dragged, value] : {std::pair(1, 0), {2, 4}, {3, 4}, {1, 0}}) {
        slider.setSliderPosition(dragged);
        EXPECT_EQ(slider.value(), value);
    }
}
