#include "Editor/ImageViewer/ImageViewerController.h"
#include "Editor/ImageViewer/MainImageView.h"
#include "Editor/Inspector/InspectorWindow.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/SingleWindow.h"
#include "Platform/Folders.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QMimeData>
#include <QScrollBar>

using namespace Platform;

namespace
{

class ScreenshotViewer : public InspectorWindow
{
protected:
    ScreenshotViewer()
    {
        takeSheetPalette();
        QImage image(2000, 1200, QImage::Format_RGB32);
        image.fill(Qt::white);
        image.setDotsPerMeterX(11811);
        image.save(path);
        viewer.show();
    }

    bool dropFile(const QString &file)
    {
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(file)});
        const bool isTaken = drop(data, viewer);
        settle();
        return isTaken;
    }
    void mouse(QEvent::Type type, const QPoint &place, Qt::KeyboardModifiers held = {})
    {
        QMouseEvent event(type, place, place, Qt::LeftButton, Qt::LeftButton, held);
        QApplication::sendEvent(view.viewport(), &event);
        settle();
    }
    void click(const QPoint &place, Qt::KeyboardModifiers held = {})
    {
        mouse(QEvent::MouseButtonPress, place, held);
        mouse(QEvent::MouseButtonRelease, place, held);
    }
    QString text(const char *name) { return named<QLabel>(viewer, name).text(); }
    QPoint origin() const { return {view.horizontalScrollBar()->value(), view.verticalScrollBar()->value()}; }
    static QPoint pointOf(const Item &block)
    {
        return {valuesOf(block)["X Location"].toInt(), valuesOf(block)["Y Location"].toInt()};
    }

    const QString path = Folders::home() + "/screen@2x.png";
    QWidget &viewer =
        SingleWindow::offer<ImageViewerController>(Command::ShowImageViewer, "", &window).window();
    MainImageView &view = named<MainImageView>(viewer, "Screenshot");
};

} // namespace

TEST_F(ScreenshotViewer, TakesOnlyImagesAndStaysInSightUntilItHasOne)
{
    QFile other(Folders::home() + "/text.png");
    for (const char *content :
         {"no picture", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>"}) {
        ASSERT_TRUE(other.open(QIODevice::WriteOnly) && other.write(content));
        other.close();
        EXPECT_FALSE(dropFile(other.fileName())) << content;
    }
    static_cast<ImageViewerController &>(viewer).openImageFile(other.fileName());
    auto *alert = viewer.findChild<QMessageBox *>();
    ASSERT_TRUE(alert);
    EXPECT_EQ(alert->informativeText(), other.fileName());
    alert->accept();
    click({10, 10});
    EXPECT_EQ(text("Distance"), "");
    EXPECT_FALSE(named(viewer, "Zoom").isEnabled());
    named<QPushButton>(viewer, "Open Screenshot…").click();
    auto *files = viewer.findChild<QFileDialog *>();
    EXPECT_TRUE(files->nameFilters().first().contains(" *.PNG ")) << "some desktops tell it from .png";
    EXPECT_FALSE(files->nameFilters().first().contains(".svg"));
    files->reject();
    post(CorvaneWillResignActiveNotification);
    EXPECT_TRUE(viewer.isVisible());

    EXPECT_TRUE(dropFile(path));
    EXPECT_EQ(text("Size"), "2000 pixels x 1200 pixels");
    post(CorvaneWillResignActiveNotification);
    EXPECT_FALSE(viewer.isVisible());
}

TEST_F(ScreenshotViewer, APointGoesToTheBlocksWithTheScreenAsOneUndoStep)
{
    const Item relative = make("CursorElement"), absolute = make("CursorElement", {{"Action", 3}});
    dropFile(path);
    select({relative});
    EXPECT_FALSE(control<QPushButton>("Screenshot Viewer").isVisible());
    click({30, 40});
    EXPECT_EQ(pointOf(relative), QPoint());

    viewer.close();
    select({absolute});
    control<QPushButton>("Screenshot Viewer").click();
    EXPECT_TRUE(viewer.isVisible());
    named<QSlider>(viewer, "Zoom").setValue(2);
    mouse(QEvent::MouseButtonPress, {10, 10});
    mouse(QEvent::MouseMove, {100, 50});
    mouse(QEvent::MouseButtonRelease, {100, 50});
    EXPECT_EQ(pointOf(absolute), QPoint(200, 100));
    EXPECT_EQ(valuesOf(absolute)["MaximumX"].toInt(), 2000);
    EXPECT_EQ(valuesOf(absolute)["MaximumY"].toInt(), 1200);
    undoAndShow();
    EXPECT_EQ(pointOf(absolute), QPoint());
}

TEST_F(ScreenshotViewer, APointGoesToTheLockedInspectorOnlyWhereNoneShowsASelectedBlock)
{
    const Item kept = make("CursorElement", {{"Action", 3}}), chosen = make("CursorElement", {{"Action", 3}});
    dropFile(path);
    InfoController locked(nullptr);
    locked.show();
    select({kept});
    named<QAbstractButton>(locked, "Lock").click();
    select({chosen});
    click({30, 40});
    EXPECT_EQ(pointOf(chosen), QPoint(30, 40));
    EXPECT_EQ(pointOf(kept), QPoint());

    select({});
    click({50, 60});
    EXPECT_EQ(pointOf(kept), QPoint(50, 60));
    EXPECT_EQ(pointOf(chosen), QPoint(30, 40));
}

TEST_F(ScreenshotViewer, CornerAndDistanceGoBothWays)
{
    const Item block = make("CursorElement", {{"Action", 11}, {"Corner", 2}});
    dropFile(path);
    select({block});
    click({300, 200}, Qt::AltModifier);
    EXPECT_TRUE(named<QAbstractButton>(viewer, "Specify the location of the bottom-right corner of a window")
                    .isChecked());
    click({280, 150});
    EXPECT_TRUE(named<QAbstractButton>(viewer, "Specify the cursor location").isChecked());
    EXPECT_EQ(pointOf(block), QPoint(-20, -50));

    // Only the window's quarter is not shaded.
    const auto isShaded = [&](int x, int y) {
        return view.viewport()->grab().toImage().pixelColor(x, y) != Qt::white;
    };
    EXPECT_FALSE(isShaded(200, 100));
    EXPECT_TRUE(isShaded(400, 100) && isShaded(200, 300));
    named<QAbstractButton>(viewer, "Specify the location of the bottom-left corner of a window").click();
    EXPECT_EQ(valuesOf(block)["Corner"].toInt(), 1);
    EXPECT_FALSE(isShaded(400, 100));
    EXPECT_TRUE(isShaded(200, 100) && isShaded(400, 300));

    block->setProperties({{"X Location", 70}, {"Corner", 3}});
    settle();
    EXPECT_EQ(text("Distance"), "( 70, -50 )");
    EXPECT_EQ(view.mode(), MainImageView::TopRight);
    saveSheet("ScreenshotViewer", {viewer.grab(), window.grab()});
}

TEST_F(ScreenshotViewer, OnlyTheToolsOfCornersGiveSeveralBlocksOne)
{
    const Items both{make("CursorElement", {{"Action", 11}, {"Corner", 2}}),
                     make("CursorElement", {{"Action", 11}, {"Corner", 3}})};
    select(both);
    for (const char *tool : {"Move the image", "Specify the cursor location"})
        named<QAbstractButton>(viewer, tool).click();
    EXPECT_EQ(valuesOf(both[0])["Corner"].toInt(), 2);
    EXPECT_EQ(valuesOf(both[1])["Corner"].toInt(), 3);
    named<QAbstractButton>(viewer, "Specify the location of the top-left corner of a window").click();
    EXPECT_EQ(valuesOf(both[1])["Corner"].toInt(), 0);
}

TEST_F(ScreenshotViewer, ZoomsAroundTheTargetAndScrollsByHandAndAtItsEdges)
{
    dropFile(path);
    click({400, 300});
    named<QSlider>(viewer, "Zoom").setValue(10);
    EXPECT_LE((origin() + view.viewport()->rect().center() - QPoint(1000, 750)).manhattanLength(), 2);
    named<QPushButton>(viewer, "Actual Size").click();

    for (const bool withSpace : {false, true}) {
        const QPoint before = origin();
        const Qt::KeyboardModifiers held = withSpace ? Qt::NoModifier : Qt::ControlModifier;
        if (withSpace)
            QTest::keyPress(&view, Qt::Key_Space);
        mouse(QEvent::MouseButtonPress, {200, 200}, held);
        mouse(QEvent::MouseMove, {170, 160}, held);
        mouse(QEvent::MouseButtonRelease, {170, 160}, held);
        EXPECT_EQ(origin() - before, QPoint(30, 40));
        EXPECT_EQ(text("Distance"), "( 400, 300 )");
    }
    QTest::keyRelease(&view, Qt::Key_Space);

    mouse(QEvent::MouseButtonPress, {200, 200});
    mouse(QEvent::MouseMove, {900, -20});
    testMachine().advance(3);
    EXPECT_EQ(text("Distance"), "( 2000, 0 )");
    mouse(QEvent::MouseButtonRelease, {900, -20});
    view.horizontalScrollBar()->setValue(0);
    testMachine().advance(1);
    EXPECT_EQ(origin().x(), 0);
}
