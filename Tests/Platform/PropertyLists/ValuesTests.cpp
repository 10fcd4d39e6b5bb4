#include "Platform/PropertyLists/Values.h"

#include <QDateTime>

#include <gtest/gtest.h>

#include <cmath>

using namespace Platform;

namespace
{

const QVariant lowest32 = std::numeric_limits<qint32>::min();
const QVariant highest32 = std::numeric_limits<qint32>::max();
const QVariant lowest64 = std::numeric_limits<qint64>::min();
const QVariant highest64 = std::numeric_limits<qint64>::max();
const double infinity = std::numeric_limits<double>::infinity();

template <class T>
QVariant found(const std::optional<T> &value)
{
    return value ? QVariant(*value) : QVariant();
}

} // namespace

/// What each kind of value reads as. `none`: it has no such conversion.
TEST(Values, ConvertFromEveryKind)
{
    const QVariant none;
    const struct {
        QVariant value;
        QVariant asInt, asInteger, asDouble, asBool, asIdentifier, asUnsignedInt, asUnsignedInteger;
    } rows[] = {
        {true, 1, 1, 1.0, true, 1, 1, 1},
        {false, 0, 0, 0.0, false, 0, 0, 0},
        {-2, -2, -2, -2.0, true, ~1ull, ~1u, ~1ull},
        {1ll << 32, 0, 1ll << 32, 4294967296.0, true, 1ull << 32, 0, 1ull << 32},
        {1ull << 63, 0, lowest64, 9223372036854775808.0, true, 1ull << 63, 0, 1ull << 63},
        {-2.9, -2, -2, -2.9, true, ~1ull, ~1u, ~1ull},
        {0.4, 0, 0, 0.4, true, 0, 0, 0},
        {3e9, lowest32, 3'000'000'000ll, 3e9, true, 3'000'000'000ll, 3'000'000'000ll, 3'000'000'000ll},
        {1e19, lowest32, lowest64, 1e19, true, 10'000'000'000'000'000'000ull, 1u << 31,
         10'000'000'000'000'000'000ull},
        {-infinity, lowest32, lowest64, -infinity, true, 1ull << 63, 1u << 31, 1ull << 63},

        {"12.6 points", 12, 12, 12.6, true, 12, none, none},
        {" \t-5e2", -5, -5, -500.0, true, ~4ull, none, none},
        {"+.5", 0, 0, 0.5, false, 0, none, none},
        {"3000000000", highest32, 3'000'000'000ll, 3e9, true, 3'000'000'000ll, none, none},
        {"18446744073709551615", highest32, highest64, 18446744073709551615.0, true, ~0ull, none, none},
        {"-9223372036854775809", lowest32, lowest64, -9223372036854775809.0, true, 1ull << 63, none, none},
        {"1e999", 1, 1, infinity, true, 1, none, none},
        {"-", 0, 0, 0.0, false, 0, none, none},
        {"", 0, 0, 0.0, false, 0, none, none},
        {"infinity", 0, 0, 0.0, false, 0, none, none},
        {"0x10", 0, 0, 0.0, false, 0, none, none},
        {" -00Yes", 0, 0, 0.0, true, 0, none, none},
        {"true", 0, 0, 0.0, true, 0, none, none},
        {"No, 1", 0, 0, 0.0, false, 0, none, none},
        {"0 1", 0, 0, 0.0, false, 0, none, none},

        {QVariantList{1}, none, none, none, none, none, none, none},
        {QVariantMap{{"1", 1}}, none, none, none, none, none, none, none},
        {QByteArray("1"), none, none, none, none, none, none, none},
        {QDateTime::fromSecsSinceEpoch(1), none, none, none, none, none, none, none},
        {nullMarker(), none, none, none, none, none, none, none},
        {QVariant(), none, none, none, none, none, none, none},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(&row - rows);
        EXPECT_TRUE(areEqual(found(intValue(row.value)), row.asInt));
        EXPECT_TRUE(areEqual(found(integerValue(row.value)), row.asInteger));
        EXPECT_TRUE(areEqual(found(doubleValue(row.value)), row.asDouble));
        EXPECT_TRUE(areEqual(found(boolValue(row.value)), row.asBool));
        EXPECT_TRUE(areEqual(found(identifierValue(row.value)), row.asIdentifier));
        EXPECT_TRUE(areEqual(found(unsignedIntValue(row.value)), row.asUnsignedInt));
        EXPECT_TRUE(areEqual(found(unsignedIntegerValue(row.value)), row.asUnsignedInteger));
    }
    EXPECT_EQ(intValue(std::nan("")), std::numeric_limits<qint32>::min());
}

TEST(Values, EqualByValueWhateverTheKindOfNumber)
{
    const QVariant all[] = {
        QVariant(),
        nullMarker(),
        0,
        1,
        -1,
        0.5,
        ~0ull,
        1ll << 53,
        (1ll << 53) + 1,
        "1",
        "",
        QByteArray("1"),
        QVariantList(),
        QVariantList{1, "a"},
        QVariantList{"a", 1},
        QVariantMap(),
        QVariantMap{{"a", 1}},
        QVariantMap{{"b", 1}},
        QVariantMap{{"a", nullMarker()}},
        QDateTime::fromSecsSinceEpoch(1),
    };
    for (const QVariant &one : all)
        for (const QVariant &other : all)
            EXPECT_EQ(areEqual(one, other), &one == &other) << &one - all << " and " << &other - all;

    EXPECT_TRUE(areEqual(true, 1));
    EXPECT_TRUE(areEqual(1u, 1.0));
    EXPECT_TRUE(areEqual(double(1ll << 53), 1ll << 53));
    EXPECT_TRUE(areEqual(QVariantList{QVariantMap{{"a", true}}}, QVariantList{QVariantMap{{"a", 1.0f}}}));
    EXPECT_TRUE(isBoolean(true) && isNumber(true) && !isBoolean(1));
}
