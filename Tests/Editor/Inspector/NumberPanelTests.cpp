#include "Editor/Inspector/InspectorWindow.h"

#include "Kit/BarControl.h"
#include "Kit/CellList.h"
#include "Programming/Arithmetic/NumberTestElements.h"
#include "Programming/Logic/BooleanGroupElement.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QTabWidget>
#include <QTreeWidget>

using namespace Platform;

namespace
{

class NumberPanels : public InspectorWindow
{
protected:
    static ActionElement &block(const Item &item) { return static_cast<ActionElement &>(*item); }

    /// Wires the block to one that gives numbers of that range.
    void wire(const Item &target, int minimum, int maximum)
    {
        source = make("CounterElement", {{"MinimumValue", minimum}, {"MaximumValue", maximum}});
        connect(target, &block(source).output());
    }
    void connect(const Item &target, OutputConnection *output) const
    {
        item("p")->connectionController()->connectInput(block(target).input(0), output, true);
        settle();
    }
    void send(const Item &target, qint32 value) const
    {
        block(source).output().changeValueTo(value, true);
        block(target).updateOutputValue(true);
    }
    void nextFrame() const
    {
        testMachine().advance(0.02);
        settle();
    }

    BarControl &bar() const { return control<BarControl>("Input"); }
    void mouse(QEvent::Type type, const QPointF &place) const
    {
        QMouseEvent event(type, place, place, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          Qt::LeftButton, {});
        QApplication::sendEvent(&bar(), &event);
        settle();
    }
    QPointF placeOf(size_t thumb, std::optional<qint64> value = {}) const
    {
        BarControl::Thumb moved = bar().content().thumbs.at(thumb);
        moved.value = value.value_or(moved.value);
        return bar().hitBoundsOfThumb(moved).center();
    }
    void drag(size_t thumb, qint64 value) const
    {
        const QPointF end = placeOf(thumb, value);
        mouse(QEvent::MouseButtonPress, placeOf(thumb));
        mouse(QEvent::MouseMove, end);
        mouse(QEvent::MouseButtonRelease, end);
    }
    void click(const QString &button) const
    {
        control<QAbstractButton>(button).click();
        settle();
    }

    QTreeWidget &list(const QString &name) const { return control<QTreeWidget>(name); }
    void clickBox(QTreeWidget &view, int row) const
    {
        const QRect cell = view.visualRect(view.model()->index(row, 0));
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, {cell.left() + 10, cell.center().y()});
        settle();
    }
    void enter(const QString &text, Qt::Key end = Qt::Key_Return) const
    {
        auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        ASSERT_TRUE(field);
        type(*field, text);
        QTest::keyClick(field, end);
        QApplication::processEvents(); // the cell is taken in after the key
        settle();
    }
    static std::vector<qint64> chosen(const Item &item)
    {
        return static_cast<ValueSelectorElement &>(*item).valueSet().getIndexes(100);
    }

    Item source;
};

TEST_F(NumberPanels, ADraggedThumbShowsInItsFieldAndIsWrittenAtTheRelease)
{
    const Items ranges{make("AxisLimitElement", {{"Lower Limit", 10}, {"Upper Limit", 100}}),
                       make("AxisLimitElement", {{"Lower Limit", 20}, {"Upper Limit", 100}})};
    select(ranges);
    EXPECT_TRUE(bar().content().thumbs[0].isHollow);
    EXPECT_EQ(bar().content().thumbs[0].value, 20);
    EXPECT_FALSE(bar().currentValue());

    const QPointF from = placeOf(0), to = placeOf(0, 200);
    mouse(QEvent::MouseButtonPress, from);
    mouse(QEvent::MouseMove, to);
    ranges[0]->setProperties({{"ReportAll", true}}); // a refresh in the middle of it
    settle();
    EXPECT_EQ(control<QLineEdit>("Lower Limit").text(), "200");
    EXPECT_EQ(bar().content().stretches.size(), 2) << "the limits have passed each other";
    EXPECT_FALSE(undoManager->canUndo());
    mouse(QEvent::MouseButtonRelease, to);
    EXPECT_EQ(valuesOf(ranges[0])["Lower Limit"], 200);
    EXPECT_EQ(valuesOf(ranges[1])["Lower Limit"], 200);
    undoAndShow();
    EXPECT_EQ(valuesOf(ranges[0])["Lower Limit"], 10);
    EXPECT_EQ(control<QLineEdit>("Lower Limit").text(), "");

    for (const QPointF end : {from, to + QPointF(0, 200)}) {
        mouse(QEvent::MouseButtonPress, from);
        mouse(QEvent::MouseMove, to);
        mouse(QEvent::MouseMove, end);
        mouse(QEvent::MouseButtonRelease, end);
        EXPECT_FALSE(undoManager->canUndo());
        EXPECT_EQ(bar().content().thumbs[0].value, 20);
    }
}

TEST_F(NumberPanels, LiveValuesGoOnlyToTheBar)
{
    const Item range = make("AxisLimitElement");
    wire(range, -100, 100);
    select({range});
    EXPECT_EQ(bar().content().minimum, -100);
    int refreshes = 0;
    window.propertiesController()->updated = [&] { ++refreshes; };
    send(range, 42);
    nextFrame();
    EXPECT_EQ(bar().currentValue(), 42);
    EXPECT_EQ(refreshes, 0);
    window.propertiesController()->updated = nullptr;
}

TEST_F(NumberPanels, ARangeThatEndsBeforeItBeginsHasNoThumbs)
{
    const Item range = make("AxisLimitElement");
    source = make("IntegerAppleScriptElement", {{"Minimum Result Value", 5}, {"Maximum Result Value", 4}});
    connect(range, &block(source).output());
    select({range});
    EXPECT_TRUE(bar().content().thumbs.empty());
    bar().grab();
}

TEST_F(NumberPanels, TheThumbsOfACalibrationKeepTheirOrder)
{
    const struct {
        size_t thumb;
        int to;
        const char *property;
        int stored;
    } cases[] = {{0, 200, "LowerInputLimit", 128}, {1, 10, "UpperInputLimit", 128},
                 {2, 250, "CenterValue", 220},     {2, 100, "CenterValue", 100},
                 {3, 90, "DeadbandSize", 38},      {4, 60, "DeadbandSize", 0}};
    for (const auto &[thumb, to, property, stored] : cases) {
        const Item axis = make("AxisCalibElement", {{"LowerInputLimit", 30}, {"UpperInputLimit", 220}});
        select({axis});
        QVariantMap expected = valuesOf(axis);
        expected[property] = stored;
        drag(thumb, to);
        EXPECT_TRUE(areEqual(valuesOf(axis), expected)) << property << ' ' << to;
    }
    select({make("AxisCalibElement", {{"DeadbandSize", 0}})});
    control<QTabBar>("Tabs").setCurrentIndex(1);
    EXPECT_TRUE(says("While the input is 128, the output will remain 128."));
    type(control<QLineEdit>("Deadband"), "20");
    EXPECT_TRUE(says("While the input is between 108 and 148, the output will remain 128."));
}

TEST_F(NumberPanels, WhatIsTypedIntoACalibrationStandsAndItsNeighboursMakeRoom)
{
    const struct {
        const char *field, *typed;
        int lower, center, upper;
    } cases[] = {{"Highest Input", "100", 0, 100, 100},     {"Center", "50", 0, 50, 100},
                 {"Highest Input", "40", 0, 40, 40},        {"Lowest Input", "-127", -127, 40, 40},
                 {"Center", "300", -127, 300, 300},         {"Highest Input", "1023", -127, 300, 1023},
                 {"Lowest Input", "2000", 2000, 2000, 2000}};
    const Item axis = make("AxisCalibElement");
    select({axis});
    const auto expect = [&](int lower, int center, int upper) {
        const QVariantMap values = valuesOf(axis);
        EXPECT_EQ(values["LowerInputLimit"].toInt(), lower);
        EXPECT_EQ(values["CenterValue"].toInt(), center);
        EXPECT_EQ(values["UpperInputLimit"].toInt(), upper);
    };
    const auto enter = [&](const char *field, const char *text) {
        type(control<QLineEdit>(field), text);
        QTest::keyClick(&control<QLineEdit>(field), Qt::Key_Return);
    };
    for (const auto &[field, typed, lower, center, upper] : cases) {
        SCOPED_TRACE(testing::Message() << field << ' ' << typed);
        enter(field, typed);
        expect(lower, center, upper);
    }
    undoAndShow();
    expect(-127, 300, 1023);

    click("Use a Center Position");
    enter("Highest Input", "100");
    expect(-127, 300, 100);
    click("Use a Center Position");
    expect(-127, 100, 100);

    type(control<QLineEdit>("Highest Input"), "90");
    drag(2, 50); // leaves the keyboard in the field
    QTest::keyClick(&control<QLineEdit>("Highest Input"), '0');
    expect(-127, 50, 900);

    type(control<QLineEdit>("Highest Input"), "60");
    click("Use a Center Position"); // so does this
    type(control<QLineEdit>("Highest Input"), "20");
    expect(-127, 50, 20);
}

TEST_F(NumberPanels, TheBeginningOfANumberPushesNothingAsideForGoodInAnyCalibration)
{
    const Items both{make("AxisCalibElement", {{"LowerInputLimit", 30}}),
                     make("AxisCalibElement", {{"LowerInputLimit", 60}, {"CenterValue", 90}})};
    select(both);
    for (const QChar digit : QString("200"))
        QTest::keyClick(&control<QLineEdit>("Highest Input"), digit.toLatin1());
    EXPECT_EQ(valuesOf(both[0])["LowerInputLimit"], 30);
    EXPECT_EQ(valuesOf(both[1])["LowerInputLimit"], 60);
    EXPECT_EQ(valuesOf(both[1])["CenterValue"], 90);
}

TEST_F(NumberPanels, TheWizardMeasuresAMovingAxisAsOneStep)
{
    const Item axis = make("AxisCalibElement");
    select({axis});
    QTabBar &tabs = control<QTabBar>("Tabs");
    EXPECT_FALSE(tabs.isTabVisible(2));
    wire(axis, 0, 255);
    ASSERT_TRUE(tabs.isTabVisible(2));
    tabs.setCurrentIndex(2);
    const QVariantMap before = valuesOf(axis);

    takeSheetPalette();
    QList<QPixmap> pictures;
    const auto step = [&](const char *button) {
        nextFrame();
        pictures << window.grab();
        click(button);
    };

    send(axis, 0);
    step("Start");
    EXPECT_FALSE(tabs.isTabEnabled(0));
    EXPECT_TRUE(bar().content().thumbs.empty());
    send(axis, 120);
    step("Set Center");
    for (const int value : {60, 14, 200, 243, 121}) // within one frame
        send(axis, value);
    axis->setProperties({{"UpperOutputLimit", 255}, {"DeadbandSize", 21}});
    axis->setProperties(before);
    step("Set Range");
    send(axis, 255);
    EXPECT_EQ(block(axis).output().value(), 0);
    EXPECT_FALSE(undoManager->canUndo());
    step("Save");
    saveSheet("Calibration", pictures);

    QVariantMap measured = before;
    measured.insert({{"LowerInputLimit", 14}, {"UpperInputLimit", 243}, {"CenterValue", 120}});
    EXPECT_TRUE(areEqual(valuesOf(axis), measured));
    send(axis, 243);
    EXPECT_EQ(block(axis).output().value(), 255);
    EXPECT_TRUE(tabs.isTabEnabled(0));
    undoAndShow();
    EXPECT_TRUE(areEqual(valuesOf(axis), before));

    select({axis, make("AxisCalibElement")});
    send(axis, 17);
    nextFrame();
    EXPECT_FALSE(control<QTabBar>("Tabs").isTabVisible(2));
    EXPECT_EQ(control<QTabBar>("Tabs").currentIndex(), 0);
}

TEST_F(NumberPanels, EveryWayOutOfTheWizardLetsTheOutputGoOn)
{
    const Item axis = make("AxisCalibElement", {{"UseCenterValue", false}});
    wire(axis, 0, 255);
    const std::function<void()> ways[] = {[&] { click("Cancel"); }, [&] { select(items("p")); },
                                          [&] {
                                              connect(axis, nullptr);
                                              connect(axis, &block(source).output());
                                          },
                                          [&] { window.showContent(InfoController::Help); }};
    for (int value = 1; const auto &leave : ways) {
        select({axis});
        control<QTabBar>("Tabs").setCurrentIndex(2);
        click("Start");
        EXPECT_TRUE(findNamed(window, "Set Range"));
        leave();
        send(axis, ++value);
        EXPECT_EQ(block(axis).output().value(), value);
        EXPECT_EQ(valuesOf(axis)["UpperInputLimit"], 255);
    }
}

TEST_F(NumberPanels, ABoxIsForAllSelectedValuesOfAllBlocks)
{
    const Items blocks{make("ValueSelectorElement"), make("ValueSelectorElement")};
    static_cast<ValueSelectorElement &>(*blocks[0]).doAddIndexArray({1, 2});
    static_cast<ValueSelectorElement &>(*blocks[1]).doAddIndexArray({2, 3});
    select(blocks);
    QTreeWidget &values = list("Values");
    ASSERT_EQ(values.topLevelItemCount(), 9);
    EXPECT_EQ(values.topLevelItem(1)->checkState(0), Qt::PartiallyChecked);
    EXPECT_EQ(values.topLevelItem(2)->checkState(0), Qt::Checked);
    for (const int row : {3, 4, 5})
        values.topLevelItem(row)->setSelected(true);
    clickBox(values, 3);
    EXPECT_EQ(chosen(blocks[0]), (std::vector<qint64>{1, 2, 3, 4, 5}));
    EXPECT_EQ(values.selectedItems().size(), 3);
    clickBox(values, 2);
    EXPECT_EQ(chosen(blocks[1]), (std::vector<qint64>{3, 4, 5}));
    undoAndShow();
    undoAndShow();
    EXPECT_EQ(chosen(blocks[0]), (std::vector<qint64>{1, 2}));
    EXPECT_EQ(chosen(blocks[1]), (std::vector<qint64>{2, 3}));
}

TEST_F(NumberPanels, ValuesOfAWideRangeAreTypedAndWordsRefused)
{
    const Item selector = make("ValueSelectorElement");
    select({selector});
    wire(selector, 0, 1000);
    QTreeWidget &values = list("Values");
    for (const auto &[text, end] :
         {std::pair("word", Qt::Key_Return), {"5", Qt::Key_Escape}, {"", Qt::Key_Return}}) {
        click("Add");
        enter(text, end);
        EXPECT_EQ(values.topLevelItemCount(), 0) << text;
    }
    for (const char *text : {"7.4", "500"}) {
        click("Add");
        enter(text);
    }
    for (const char *text : {"word", "600"}) {
        values.editItem(values.topLevelItem(0));
        enter(text);
    }
    EXPECT_EQ(chosen(selector), (std::vector<qint64>{500, 600}));
    values.setCurrentItem(values.topLevelItem(0));
    EXPECT_TRUE(Commands::perform(Command::Delete, &values));
    EXPECT_EQ(chosen(selector), std::vector<qint64>{600});
}

TEST_F(NumberPanels, GroupsAreMadeRenamedJoinedAndRemoved)
{
    const Items blocks{make("BooleanGroupElement"), make("BooleanGroupElement")};
    const auto rows = [&] {
        QStringList texts;
        for (int row = 0; row < list("Groups").topLevelItemCount(); ++row) {
            const QTreeWidgetItem &each = *list("Groups").topLevelItem(row);
            texts << QString(" -x"[each.checkState(0)]) + each.text(1) + each.text(2) +
                         (each.isSelected() ? "*" : "");
        }
        return texts;
    };
    select({blocks[0]});
    EXPECT_FALSE(control<QAbstractButton>("Remove").isEnabled());
    click("Add");
    enter("Modes");
    list("Groups").editItem(list("Groups").topLevelItem(0), 1);
    enter("Modess", Qt::Key_Escape);
    QTest::keyClick(&list("Groups"), Qt::Key_Backspace);
    select(blocks);
    click("Add");
    enter("Layers");
    EXPECT_EQ(rows(), QStringList({"xLayers — 2 members*", "-Modes — 1 member"}));
    clickBox(list("Groups"), 1);
    EXPECT_EQ(rows().last(), "xModes — 2 members*");
    clickBox(list("Groups"), 1);
    EXPECT_EQ(rows().last(), " Modes — 0 members*");
    undoAndShow();
    EXPECT_EQ(rows().last(), "xModes — 2 members*");
    click("Remove");
    EXPECT_EQ(rows(), QStringList{"xLayers — 2 members"});
    undoAndShow();
    EXPECT_EQ(rows().last(), "xModes — 2 members");
    undoAndShow();
    undoAndShow();
    EXPECT_EQ(rows(), QStringList({"-Modes — 1 member", "xNew Group — 2 members"}));
    undoAndShow();
    EXPECT_EQ(rows(), QStringList{"-Modes — 1 member"});
}

} // namespace
