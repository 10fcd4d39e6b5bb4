#include "Kit/VXStatusBar.h"
#include "Kit/WindowAdditions.h"

#include <QMenu>
#include <QTest>
#include <QToolButton>

#include <gtest/gtest.h>

TEST(StatusBar, ItemsThatDoNotFitWorkFromTheMenu)
{
    VXStatusBar bar;
    QStringList clicked;
    int needed = 2 * 15 - 20;
    for (const QString title : {"First", "Second", "The third"}) {
        auto *item = new VXStatusBarItem(title.size());
        item->setTitle(title);
        QObject::connect(item, &QAbstractButton::clicked, [&, title] { clicked << title; });
        bar.addStatusBarItem(item);
        needed += item->sizeHint().width() - 18 + 20;
        if (title == "First")
            bar.addFlexibleSpace();
    }
    VXStatusBarItem *first = bar.itemWithTag(5), *last = bar.itemWithTag(9);
    auto *more = bar.findChild<QToolButton *>();
    EXPECT_EQ(bar.itemWithTag(1), nullptr);

    bar.resize(needed + 100, 26);
    bar.show();
    EXPECT_EQ(first->x(), 15 - 9);
    EXPECT_EQ(last->geometry().right() + 1, bar.width() - 15 + 9);
    bar.resize(needed, 26);
    EXPECT_TRUE(last->isVisible() && !more->isVisible());

    bar.resize(needed - 1, 26);
    ASSERT_TRUE(!last->isVisible() && more->isVisible());
    QTest::mouseClick(more, Qt::LeftButton);
    const QList<QAction *> actions = bar.findChild<QMenu *>()->actions();
    ASSERT_EQ(actions.size(), 1);
    actions[0]->trigger();
    EXPECT_EQ(clicked, QStringList{"The third"});

    last->setTitle("3");
    EXPECT_TRUE(last->isVisible() && !more->isVisible());
}

TEST(AlertPosition, IsAboveTheCentreOfItsOwnScreen)
{
    EXPECT_EQ(alertPosition({400, 200}, {0, 0, 1440, 900}), QPoint(520, 170));
    EXPECT_EQ(alertPosition({400, 200}, {-1440, 100, 1440, 900}), QPoint(-920, 270));
    EXPECT_EQ(alertPosition({400, 700}, {0, 0, 1440, 900}), QPoint(520, 60));
    EXPECT_EQ(alertPosition({2000, 1000}, {1920, 0, 1440, 900}), QPoint(1920, 0));
}

TEST(Windows, AreFittedToTheScreensThatAreThere)
{
    const QList<QRect> screens{{0, 30, 1366, 738}, {1366, 0, 1920, 1080}};
    const std::pair<QRect, QRect> cases[] = {
        {{-60, 500, 900, 250}, {0, 500, 900, 250}},
        {{1000, 300, 800, 400}, {1000, 300, 800, 400}}, // both screens together show it all
        {{1000, 700, 1000, 300}, {1366, 700, 1000, 300}},
        {{100, 0, 1300, 1000}, {66, 30, 1300, 738}},
        {{9000, 9000, 300, 200}, {1066, 568, 300, 200}},
    };
    for (const auto &[saved, fitted] : cases)
        EXPECT_EQ(fittedToScreens(saved, screens), fitted) << saved.x();
}
