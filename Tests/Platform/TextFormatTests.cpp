#include "Platform/TextFormat.h"

#include <gtest/gtest.h>

#include <limits>

using Platform::formatted;

TEST(TextFormat, fillsPlaceholders)
{
    const struct {
        QString result;
        const char *expected;
    } cases[] = {
        {formatted("%@ and %s", QString("a"), "b"), "a and b"},
        {formatted("%d %ld %lld %hhd", -1, -2L, -3LL, 4), "-1 -2 -3 4"},
        {formatted("%u %lu %llu", 1u, 2ul, std::numeric_limits<quint64>::max()), "1 2 18446744073709551615"},
        {formatted("%lld", std::numeric_limits<qint64>::min()), "-9223372036854775808"},
        {formatted("0x%08X 0x%lX", qint32(0xE00002C5), -1L), "0xE00002C5 0xFFFFFFFFFFFFFFFF"},
        {formatted("%qX|%04lX|%4lX|%x", 255ull, 255, 255, 255), "FF|00FF|  FF|ff"},
        {formatted("%C%c", 0x2318, 'x'), "⌘x"},
        {formatted("%p", static_cast<const void *>(nullptr)), "0x0"},
        {formatted("%.2f|%.0f|%f|%7.2f|%-6.1f|", 1.005, 2.6, 0.5, -3.14159, 1.75),
         "1.00|3|0.500000|  -3.14|1.8   |"},
        {formatted("%+d...%+d", -5, 5), "-5...+5"},
        {formatted("%05d|%-5d|%5d|%05.1f", -42, 42, 42, -1.5), "-0042|42   |   42|-01.5"},
        {formatted("%.3fs, 100%%", 1.5), "1.500s, 100%"},
        {formatted("%2$@ from %1$@", "a", "b"), "b from a"},
        {formatted("%.2s|%4s|", "abc", "é"), "ab|   é|"},
        {formatted("%@ %@ %@", 0.1, 7, true), "0.1 7 1"},
    };
    for (const auto &[result, expected] : cases)
        EXPECT_EQ(result.toStdString(), expected);
}

TEST(TextFormat, standsFormatsThatDoNotFitTheirValues)
{
    const struct {
        QString result;
        const char *expected;
    } cases[] = {
        {formatted("%@ %@", "one"), "one %@"},
        {formatted("nothing", 1, 2), "nothing"},
        {formatted("%@%@", "%@", "%s"), "%@%s"},
        {formatted("%d|%s|%f|%x", "12", 12, "1.5", "text"), "12|12|1.500000|0"},
        {formatted("%d", std::numeric_limits<double>::quiet_NaN()), "-9223372036854775808"},
        {formatted("100% sure %n %999999999d %*d %", 1), "100% sure %n %999999999d %*d %"},
        {formatted("%0$@ %99$@", 1), "%0$@ %99$@"},
    };
    for (const auto &[result, expected] : cases)
        EXPECT_EQ(result.toStdString(), expected);
}
