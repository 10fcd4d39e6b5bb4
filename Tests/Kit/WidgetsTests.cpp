#include "Kit/Widgets.h"

#include <gtest/gtest.h>

TEST(Widgets, AToolTipKeepsItsLinesAndWrapsOnlyLongOnes)
{
    const auto sizeOf = [](const QString &text) {
        QLabel tip(Widgets::toolTip(text)); // as Qt shows one
        tip.setWordWrap(true);
        return tip.sizeHint();
    };
    const int line = sizeOf("x").height();
    const struct {
        QString text;
        int lines;
    } cases[] = {
        {"ON/OFF Input Connection", 1},
        {"Applications: \r\tA Terminal (Running)\r\tAnother Terminal (Running)", 3},
        {"<b>One</b>\n\n& another", 3},
    };
    for (const auto &[text, lines] : cases)
        EXPECT_EQ(sizeOf(text).height(), lines * line) << qPrintable(text);

    const QSize wrapped = sizeOf(QString("word ").repeated(100) + "\nshort");
    EXPECT_GT(wrapped.height(), 3 * line);
    EXPECT_LT(wrapped.width(), 1000);
}
