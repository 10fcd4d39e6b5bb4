#include "Platform/HID/HIDDescriptor.h"
#include "Support/HIDModels.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

HIDDescriptor parse(const QByteArray &bytes)
{
    return parseHIDDescriptor(
        {reinterpret_cast<const quint8 *>(bytes.data()), static_cast<size_t>(bytes.size())});
}

HIDDescriptor parseHex(const char *text) { return parse(QByteArray::fromHex(text)); }

/// One line for each element: "cookie type page/usage minimum..maximum size", runs of like elements in one.
std::string describe(const HIDDescriptor &descriptor)
{
    const auto text = [](const HIDElementInfo &element, quint32 last, quint32 lastUsage) {
        std::string line = std::to_string(element.cookie);
        if (last != element.cookie)
            line += "-" + std::to_string(last);
        line += " t" + std::to_string(static_cast<int>(element.type));
        line += " " + std::to_string(element.usagePage) + "/" + std::to_string(element.usage);
        if (last != element.cookie)
            line += "-" + std::to_string(lastUsage);
        line += " " + std::to_string(element.logicalMinimum) + ".." + std::to_string(element.logicalMaximum);
        line += " " + std::to_string(element.size) + (element.relative ? "r" : "") +
                (element.nullState ? "n" : "");
        return line + "\n";
    };
    const auto &elements = descriptor.elements;
    std::string result;
    for (size_t first = 0, last = 0; first < elements.size(); first = ++last) {
        while (last + 1 < elements.size() && elements[last + 1].usagePage == elements[last].usagePage &&
               elements[last + 1].usage == elements[last].usage + 1 &&
               elements[last + 1].type == elements[last].type)
            ++last;
        result += text(elements[first], elements[last].cookie, elements[last].usage);
    }
    return result;
}

} // namespace

/// Documents store cookies. When this test fails, the code is wrong and not the test.
TEST(HIDDescriptorTest, NumbersTheElementsOfADescriptorForEver)
{
    EXPECT_EQ(describe(parse(HIDModels::keyboard().descriptor)), "1 t513 1/6 0..0 0\n"
                                                                 "2-9 t2 7/224-231 0..1 1\n"
                                                                 "10-240 t2 7/1-231 0..1 1\n"
                                                                 "241-245 t129 8/1-5 0..1 1\n");
    EXPECT_EQ(describe(parse(HIDModels::mouse().descriptor)), "1 t513 1/2 0..0 0\n"
                                                              "2 t513 1/1 0..0 0\n"
                                                              "3-7 t2 9/1-5 0..1 1\n"
                                                              "8-9 t3 1/48-49 -127..127 8r\n"
                                                              "10 t3 1/56 -127..127 8r\n");
    EXPECT_EQ(describe(parse(HIDModels::pad().descriptor)), "1 t513 1/5 0..0 0\n"
                                                            "2 t513 0/0 0..0 0\n"
                                                            "3 t513 0/0 0..0 0\n"
                                                            "4-6 t3 1/48-50 0..255 8\n"
                                                            "7 t3 1/53 0..255 8\n"
                                                            "8 t1 1/57 0..7 4n\n"
                                                            "9-20 t2 9/1-12 0..1 1\n"
                                                            "21-22 t129 65280/1-2 0..255 8\n");
    EXPECT_EQ(describe(parse(HIDModels::keypad().descriptor)), "1 t513 12/1 0..0 0\n"
                                                               "2 t513 65280/1 0..0 0\n"
                                                               "3-574 t2 12/1-572 0..1 1\n"
                                                               "575 t1 65280/2 0..255 128\n"
                                                               "576-577 t257 65280/3-4 0..255 8\n");
}

TEST(HIDDescriptorTest, ReadsWhatDevicesDeclare)
{
    const struct {
        const char *what;
        const char *descriptor;
        const char *elements;
    } cases[] = {
        {"a maximum of 255 in one byte", "05 01 09 30 15 00 25 FF 75 08 95 01 81 02", "1 t3 1/48 0..255 8\n"},
        {"a maximum that comes before its minimum", "05 01 09 30 25 FF 15 80 75 08 95 01 81 02",
         "1 t3 1/48 -128..-1 8\n"},
        {"a page that follows its usage", "09 30 05 01 25 7F 75 08 95 01 81 02", "1 t3 1/48 0..127 8\n"},
        {"usages with pages of their own", "05 01 0B 01 00 09 00 09 30 25 01 75 01 95 02 81 02",
         "1 t2 9/1 0..1 1\n2 t2 1/48 0..1 1\n"},
        {"more usages than values", "05 09 19 01 29 20 25 01 75 01 95 03 81 02", "1-3 t2 9/1-3 0..1 1\n"},
        {"more values than usages", "05 09 19 01 29 03 25 01 75 01 95 08 81 02", "1-3 t2 9/1-3 0..1 1\n"},
        {"one usage for several values", "06 00 FF 09 07 25 7F 75 08 95 09 81 02",
         "1 t1 65280/7 0..127 72\n"},
        {"data declared as an array", "06 00 FF 09 07 26 FF 00 75 08 95 06 81 00",
         "1 t1 65280/7 0..255 48\n"},
        {"an array that starts at 1", "05 0C 09 E9 09 EA 15 01 25 02 75 02 95 01 81 00",
         "1-2 t2 12/233-234 0..1 1\n"},
        {"push and pop", "05 01 25 7F 75 08 95 01 A4 05 09 25 01 75 01 09 01 81 02 B4 09 30 81 02",
         "1 t2 9/1 0..1 1\n2 t3 1/48 0..127 8\n"},
        {"alternative usages", "05 01 A9 01 09 30 09 31 A9 00 09 32 25 7F 75 08 95 02 81 02",
         "1 t3 1/48 0..127 8\n2 t3 1/50 0..127 8\n"},
        {"a long item", "FE 02 10 AA BB 05 01 09 30 25 7F 75 08 95 01 81 02", "1 t3 1/48 0..127 8\n"},
        {"a missing end and one too many", "C0 05 01 09 04 A1 01 09 30 25 7F 75 08 95 01 81 02",
         "1 t513 1/4 0..0 0\n2 t3 1/48 0..127 8\n"},
        {"an item that is cut off", "05 01 09 30 25 7F 75 08 95 01 81 02 09 31 81 02 26 FF",
         "1-2 t3 1/48-49 0..127 8\n"},
        {"pops without a push and a range that runs backwards",
         "B4 B4 05 09 19 09 29 01 25 01 75 01 95 08 81 02", ""},
    };
    for (const auto &[what, descriptor, elements] : cases)
        EXPECT_EQ(describe(parseHex(descriptor)), elements) << what;
}

TEST(HIDDescriptorTest, KeepsWithinBoundsWhateverIsDeclared)
{
    // Four thousand million values of 32 bits; then nothing more is read.
    EXPECT_TRUE(
        parseHex("05 09 19 01 29 08 75 20 97 FF FF FF FF 81 02 75 01 95 01 09 01 81 02").elements.empty());

    const HIDDescriptor wide = parseHex("05 09 1B 00 00 09 00 2B FF FF 09 00 26 FF 7F 75 10 95 01 81 00");
    EXPECT_EQ(wide.elements.size(), 1023);

    const HIDDescriptor deep = parse(QByteArray::fromHex("A1 01 A4").repeated(100'000));
    EXPECT_EQ(deep.elements.size(), 64);

    const HIDDescriptor many =
        parse(QByteArray::fromHex("05 09 19 01 29 FF 75 01 95 FF 81 02 91 02").repeated(100));
    EXPECT_EQ(many.elements.size(), 4000);
    EXPECT_EQ(many.elements.back().cookie, 4000);
}

TEST(HIDDescriptorTest, TellsTheTopLevelCollections)
{
    const HIDDescriptor descriptor = parse(HIDModels::keypad().descriptor);
    ASSERT_EQ(descriptor.topLevelCollections.size(), 2);
    EXPECT_EQ(descriptor.topLevelCollections[0].page, 12);
    EXPECT_EQ(descriptor.topLevelCollections[1].page, 0xFF00);
}
