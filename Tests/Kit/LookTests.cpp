#include "Kit/Look.h"

#include "Basics/AppearanceColor.h"
#include "Kit/VXSplitView.h"
#include "Platform/Bundle.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"

#include <QApplication>
#include <QDirIterator>
#include <QPainter>
#include <QStyleOption>
#include <QTest>
#include <QToolButton>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// The smallest rectangle around what is drawn.
QRect inkOf(const QPixmap &picture)
{
    const QImage image = picture.toImage();
    QRect ink;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (qAlpha(image.pixel(x, y)) > 127)
                ink |= QRect(x, y, 1, 1);
    return ink;
}

} // namespace

TEST(Look, ColoursAndIconsFollowThePalette)
{
    Look::install();
    QApplication::setPalette(QPalette(QColor(0xEFEFEF)));
    const QIcon icon = Look::listIcon("LiveEvents/Play");
    const auto spot = [&] { return icon.pixmap(16).toImage().pixelColor(8, 8).lightness(); };
    EXPECT_LT(spot(), 50);
    EXPECT_EQ(Look::color("Status/Red"), QColor(0xC03A22));

    int changes = 0;
    Observations observations;
    observations.observe(Look::Changed, [&](const Notification &) { ++changes; });
    QApplication::setPalette(QPalette(QColor(0x303030)));
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(AppearanceColor::isDarkAqua);
    EXPECT_GT(spot(), 200);
    EXPECT_EQ(Look::color("Status/Red"), QColor(0xE8604A));
}

TEST(Look, HintsCanBeReadWhereTheDesktopHasNoColourForThem)
{
    Look::install();
    QPalette dark(QColor(0x303030));
    dark.setColor(QPalette::PlaceholderText, Qt::black);
    QApplication::style()->polish(dark);
    EXPECT_GT(dark.placeholderText().color().lightness(), 200);
}

TEST(Look, AChosenToolButtonStandsOutMoreThanAHoveredOne)
{
    Look::install();
    for (const int background : {0xEFEFEF, 0x303030}) {
        QApplication::setPalette(QPalette(QColor(background)));
        QToolButton button;
        const auto contrast = [&](QStyle::State state) {
            QStyleOptionToolButton option;
            option.initFrom(&button);
            option.rect = {0, 0, 28, 28};
            option.state = state | QStyle::State_Enabled | QStyle::State_AutoRaise;
            QImage image(28, 28, QImage::Format_RGB32);
            image.fill(button.palette().window().color());
            QPainter painter(&image);
            button.style()->drawPrimitive(QStyle::PE_PanelButtonTool, &option, &painter, &button);
            return std::abs(image.pixelColor(14, 14).lightness() -
                            button.palette().window().color().lightness());
        };
        EXPECT_GT(contrast(QStyle::State_On), contrast(QStyle::State_Raised | QStyle::State_MouseOver));
    }
}

TEST(Look, AButtonsIconStaysInSightWhileTheButtonHasTheKeyboard)
{
    Look::install();
    const auto label = [](QStyle::State state) {
        QStyleOptionButton option;
        option.rect = {0, 0, 20, 20};
        option.icon = Look::listIcon("LiveEvents/Play");
        option.iconSize = {16, 16};
        option.state = state | QStyle::State_Enabled;
        QImage image(20, 20, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        QApplication::style()->drawControl(QStyle::CE_PushButtonLabel, &option, &painter);
        return image;
    };
    EXPECT_LT(label({}).pixelColor(10, 10).lightness(), 100);
    EXPECT_EQ(label(QStyle::State_HasFocus), label({}));
}

TEST(Look, EveryIconStaysInTheMiddleThatListsAndBlocksShow)
{
    const QDir folder(Bundle::resource("Icons"));
    int count = 0;
    for (QDirIterator files(folder.path(), {"*.svg"}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext(); ++count) {
        const QString name = folder.relativeFilePath(files.next()).chopped(4);
        const QRect ink = inkOf(Look::tintedIcon(name, Qt::black, 20, 2));
        EXPECT_TRUE(!ink.isEmpty() && QRect(4, 4, 32, 32).contains(ink)) << qPrintable(name);
    }
    EXPECT_GT(count, 100);
}

TEST(Look, AMissingIconDrawsNothingAndIsLoggedOnce)
{
    const LogCapture log;
    EXPECT_TRUE(inkOf(Look::toolIcon("NoSuchIcon").pixmap(20)).isEmpty());
    EXPECT_TRUE(inkOf(Look::tintedIcon("NoSuchIcon", Qt::red, 32, 1)).isEmpty());
    EXPECT_EQ(log.messages().size(), 1);
}

namespace
{

struct ThreePanes : VXSplitView {
    explicit ThreePanes(const QString &name = {}) : VXSplitView(Qt::Horizontal, 6)
    {
        for (int i = 0; i < 3; ++i)
            addWidget(new QWidget);
        widget(0)->setMinimumWidth(50);
        setAutosaveName(name);
        resize(612, 100);
        show();
    }
};

} // namespace

TEST(SplitView, PlacesGoIntoATextAndComeBackWithinTheirLimits)
{
    ThreePanes view;
    for (const auto &[given, taken] :
         {std::pair{"120 340", "120 340 612"}, {"100", "100 356 612"}, {"none 7", "200 406 612"}}) {
        view.setStateWithString(given);
        EXPECT_EQ(view.stateAsString(), taken);
    }
    view.setStateWithString("-2147483648 2147483647");
    EXPECT_EQ(view.dividerPositions().front(), 50);
    EXPECT_LE(view.dividerPositions().back(), 606);
}

TEST(SplitView, ADraggedDividerIsThereAgainAtTheNextStart)
{
    UserDefaults::start("test", {});
    {
        ThreePanes view("Three");
        view.setStateWithString("100 400");
        QTest::mousePress(view.handle(1), Qt::LeftButton, {}, {3, 50});
        QTest::mouseMove(view.handle(1), {63, 50});
        QTest::mouseRelease(view.handle(1), Qt::LeftButton, {}, {3, 50});
    }
    UserDefaults::start("test", {});
    EXPECT_EQ(ThreePanes("Three").stateAsString(), "160 400 612");

    UserDefaults::setValue("VXSplitView Divider Positions Three", QVariantList{70});
    EXPECT_EQ(ThreePanes("Three").stateAsString(), ThreePanes().stateAsString());
}
