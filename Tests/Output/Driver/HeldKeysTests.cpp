#include "Output/Driver/HeldKeys.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace
{

TEST(HeldKeys, ComeUpWhenNobodyHoldsThemAnyMore)
{
    const struct {
        const char *steps; ///< a digit for the holder, then what it does
        const char *posted;
    } cases[] = {
        {"1+a 1+a 1-a", "+a -a"},
        {"1+a 2+a 1-a 2-a", "+a -a"},
        {"1+a 2-a 1-a", "+a -a"}, // pressed by one and released by another
        {"1-a", ""},
        {"1+a 2*a 2-a 1-a", "+a -a +a -a"}, // a stroke
        {"1*a 1-a", "+a -a"},
        {"1+a 1+b 2+b 1+c 1!. 2-b", "+a +b +c -c -a -b"},
        {"1+a 2-a 3+a 1!. 3-a", "+a -a +a -a"}, // what 1 has lost is no longer its own
        {"1+b 2+b 1+a 0!! 1-a", "+b +a -a -b"},
        {"1+a 2^a 2+a 2-a 0=. 1-a", "+a -a +a -a +a -a"}, // lifted for 2, and put back
        {"1+a 2+a 2^a 0=. 1-a 2-a", "+a -a"},             // 2 holds it too
        {"1+a 2^a 0!! 0=.", "+a -a"},
        // What was taken from 1 and 2 they can't release before they press it anew.
        {"1+a 2+a 1!. 2!. 1-a 1+a 2-a 2+a", "+a -a +a"},
        {"1+a 0!! 2+a 1-a 1-a 2-a 1+a 1-a", "+a -a +a -a +a -a"},
        {"1+a 2^a 0!! 2+a 1-a 3-a", "+a -a +a -a"},
    };
    for (const auto &each : cases) {
        QStringList posted;
        HeldKeys keys(
            [&](quint16 key, bool isDown) { posted << (isDown ? "+" : "-") + QString(QChar(key)); });
        for (const QString &step : QString(each.steps).split(' ')) {
            const auto holder = quint64(step[0].digitValue());
            if (step.endsWith("!!"))
                keys.releaseAll();
            else if (step[1] == '^')
                keys.lift(step[2].unicode(), holder);
            else if (step[1] == '=')
                keys.putBack();
            else if (step[1] == '!')
                keys.releaseAllOf(holder);
            else
                keys.change(step[2].unicode(), step[1] != '-', holder, step[1] == '*');
        }
        EXPECT_EQ(posted.join(' '), each.posted) << each.steps;
    }
}

} // namespace
