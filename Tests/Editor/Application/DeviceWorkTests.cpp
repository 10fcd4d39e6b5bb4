// Work with pads that goes through all of the editor's windows, on the simulated machine.

#include "Editor/TwoPads.h"

#include "Basics/CorvanePrefs.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Forms/FormTrial.h"
#include "Editor/Page/PageView.h"
#include "Editor/Palette/PaletteList.h"
#include "Editor/Palette/PaletteRows.h"
#include "Editor/Shared/Commands.h"
#include "Programming/Page/ElementPage.h"
#include "Support/Windows.h"

#include <QPushButton>
#include <QRegularExpression>
#include <QTabBar>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

using Block = std::shared_ptr<ActionElement>;

struct StartedEditor {
    StartedEditor() { testMachine().settle(); }
    const EditorDelegate editor;
};

class DeviceWork : public testing::Test, StartedEditor, protected TwoPads
{
protected:
    DeviceWork()
    {
        CorvanePrefs::sharedPrefs().hideUtilityWindows = false; // nobody keeps the program active here
        EditorController::sharedController()->showNormal();
        EditorController::sharedController()->resize(1400, 900); // with room for the blocks
        perform(Command::NewPage);
        perform(Command::ShowLive);
        perform(Command::ShowProperties);
    }

    ~DeviceWork() override
    {
        QList<QPixmap> pictures;
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->isVisible())
                pictures << window->grab();
        saveSheet(testing::UnitTest::GetInstance()->current_test_info()->name(), pictures);
    }

    static void perform(Command command)
    {
        EXPECT_TRUE(Commands::perform(command, EditorController::sharedController()->focusWidget()));
        pass();
    }

    template <class Widget>
    static Widget &control(const QString &name)
    {
        for (const QWidget *window : QApplication::topLevelWidgets())
            if (auto *found = findNamed<Widget>(*window, name); found && found->isVisible())
                return *found;
        throw std::runtime_error("No window shows " + name.toStdString());
    }

    static PageView &page()
    {
        for (QWidget *each : QApplication::allWidgets())
            if (auto *view = dynamic_cast<PageView *>(each); view && view->isVisible())
                return *view;
        throw std::runtime_error("No page is shown");
    }
    static QPoint inView(const QPointF &point)
    {
        return (point - page().editor().visibleRect.topLeft()).toPoint();
    }

    static Block drop(const PaletteItem &item, const QPoint &place)
    {
        const auto data = item.dragData();
        QDragEnterEvent enter(place, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        QDragMoveEvent move(place, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        QDropEvent event(place, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        for (QEvent *each : std::initializer_list<QEvent *>{&enter, &move, &event})
            QApplication::sendEvent(page().viewport(), each);
        pass(0.3); // a page takes no two drops at once
        const Block block = page().editor().selection.primary();
        if (!block || !block->isKindOf(*item.elementClass))
            throw std::runtime_error("The page has refused the block");
        return block;
    }
    static Block dropFromLive(SimulatedHID &pad, quint32 key, const QPoint &place)
    {
        tap(pad, key);
        return drop(dynamic_cast<PaletteItemView &>(*control<PaletteList>("Live Events").item(0)).item(),
                    place);
    }
    /// Wired to the block above it.
    static Block dropBelow(const Block &above, const PaletteItem &item)
    {
        const Block block = drop(item, inView(above->output().locationInWorkspace()) + QPoint(0, 90));
        QTest::mousePress(page().viewport(), Qt::LeftButton, {},
                          inView(above->output().locationInWorkspace()));
        const QPoint input = inView(block->input().locationInWorkspace());
        QTest::mouseMove(page().viewport(), input);
        QTest::mouseRelease(page().viewport(), Qt::LeftButton, {}, input);
        pass();
        return block;
    }
    static PaletteItem catalogued(const char *className)
    {
        return {static_cast<const ElementClass *>(classNamed(className))};
    }

    static void inspect(const Block &block, int tab)
    {
        QTest::mouseClick(page().viewport(), Qt::LeftButton, {},
                          inView(block->locationInWorkspace() + QPointF(40, 18)));
        pass();
        control<QTabBar>("Tabs").setCurrentIndex(tab);
    }
    static void require(const Block &block, Segment segment)
    {
        inspect(block, 1);
        clickSegment(control<QTreeWidget>("Modifiers available to this building block"), "New Modifier",
                     segment);
    }
};

TEST_F(DeviceWork, AKeyOfTheSecondPadIsFoundByPressingItAndLightsItsLight)
{
    const Block key = dropFromLive(secondPad, 2, {120, 60});
    dropBelow(key, paletteItem(second, "Blue Backlight 2"));
    dropBelow(dropFromLive(firstPad, 8, {340, 60}), catalogued("ModifierElement"));
    const auto lights = [&](SimulatedHID &pad, quint32 number) {
        const size_t toFirst = firstPad.written().size(), toSecond = secondPad.written().size();
        hold(pad, number);
        const bool isWritten = secondPad.written().size() > toSecond;
        const QByteArray on = secondPad.written().back().report;
        hold(pad, number, false);
        EXPECT_EQ(firstPad.written().size(), toFirst);
        return isWritten && secondPad.written().back().report != on;
    };
    EXPECT_TRUE(lights(secondPad, 2));
    EXPECT_FALSE(lights(firstPad, 2));

    inspect(key, 0);
    auto &capture = control<QPushButton>("Capture");
    named<QPushButton>(*capture.parentWidget(), "Options…").click(); // the palette has one, too
    control<QPushButton>("Close").click();
    capture.click();
    EXPECT_TRUE(lights(secondPad, 6)) << "also in the press that is captured: a light shows how things stand";
    EXPECT_FALSE(lights(secondPad, 2));
    EXPECT_TRUE(lights(secondPad, 6));

    require(key, On);
    EXPECT_FALSE(lights(secondPad, 6));
    hold(firstPad, 8);
    EXPECT_TRUE(lights(secondPad, 6));
    hold(firstPad, 8, false);

    perform(Command::Undo);
    EXPECT_TRUE(lights(secondPad, 6));
    perform(Command::Undo);
    EXPECT_FALSE(lights(secondPad, 6));
    EXPECT_TRUE(lights(secondPad, 2));
}

TEST_F(DeviceWork, APadThatComesIsNothingToSaveButItsNewNameIs)
{
    const auto canSave = [] { return Commands::state(Command::Save, nullptr).enabled; };
    perform(Command::Save);
    EXPECT_FALSE(canSave());
    secondPad.detach();
    pass();
    secondPad.attach();
    pass();
    EXPECT_FALSE(canSave());
    EXPECT_TRUE(KnownDevicesController::sharedController().needsToBeWritten()) << "at the end";
    KnownDevicesController::sharedController().invalidate();
    EXPECT_TRUE(canSave());
    perform(Command::Save);
    EXPECT_FALSE(canSave());
}

TEST_F(DeviceWork, WhileTheLayerKeyIsHeldAnotherKeyTypesSomethingElse)
{
    dropBelow(dropFromLive(firstPad, 1, {120, 260}), catalogued("ModifierElement"));
    for (const Segment layer : {Off, On}) {
        const Block key = dropFromLive(firstPad, 2, {120 + 220 * layer, 60});
        dropBelow(key, catalogued("KeyboardStringElement"))->doChange("True Text", layer == On ? "s" : "a");
        require(key, layer);
    }
    const auto typed = [&] {
        testMachine().desktop().takeEvents();
        tap(firstPad, 2);
        pass(1);
        return testMachine()
            .desktop()
            .takeEvents()
            .filter(" down")
            .replaceInStrings(QRegularExpression("^\\S+ "), "")
            .join(", ");
    };
    EXPECT_EQ(typed(), "key 0x00 down");
    hold(firstPad, 1);
    EXPECT_EQ(typed(), "key 0x01 down");
    hold(firstPad, 1, false);
    EXPECT_EQ(typed(), "key 0x00 down");
}

} // namespace
