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
