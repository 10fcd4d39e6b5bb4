#include "Basics/Color.h"

#include "Platform/Log.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

Color gray(double white, double alpha = 1) { return Color(Color::CalibratedWhite, {white, alpha}); }
Color rgb(double red, double green, double blue, double alpha = 1)
{
    return Color(Color::CalibratedRGB, {red, green, blue, alpha});
}

TEST(Color, TextAndArchiveReadBack)
{
    const std::pair<Color, QString> cases[] = {
        {gray(0.5), "NSCalibratedWhiteColorSpace white:0.500000 alpha:1.000000"},
        {Color(Color::DeviceRGB, {1, 0, 0.25, 0.5}),
         "NSDeviceRGBColorSpace red:1.000000 green:0.000000 blue:0.250000 alpha:0.500000"},
        {Color(Color::DeviceCMYK, {0, 1, 0.5, 0.25, 1}),
         "NSDeviceCMYKColorSpace cyan:0.000000 magenta:1.000000 yellow:0.500000 black:0.250000 "
         "alpha:1.000000"},
        {Color("System", "controlColor"), "NSNamedColorSpace catalog:System name:controlColor"},
    };
    for (const auto &[color, text] : cases) {
        EXPECT_EQ(color.vxw_stringValue(), text);
        const auto fromText = Color::vxw_colorWithString(text);
        const auto fromArchive = Color::vxw_colorWithArchivedData(color.vxw_archivedData());
        ASSERT_TRUE(fromText && fromArchive) << qPrintable(text);
        EXPECT_EQ(fromText->vxw_stringValue(), text);
        EXPECT_EQ(fromArchive->vxw_stringValue(), text);
    }
    EXPECT_TRUE(Color::vxw_colorWithString("NSDeviceRGBColorSpace 1 0 0 1 and more")
                    ->vxw_isEqualToColor(rgb(1, 0, 0)));
}

TEST(Color, TellsWhyATextIsNoColor)
{
    const std::pair<QString, QString> cases[] = {
        {"", "failed to find a color space name"},
        {"1 0 0 1", "failed to find a color space name"},
        {"NSPatternColorSpace", "unrecognized color space name: NSPatternColorSpace"},
        {"NSDeviceRGBColorSpace", "failed to find NSDeviceRGBColorSpace first component"},
        {"NSDeviceCMYKColorSpace 0 0 0 0 alpha:", "failed to find NSDeviceCMYKColorSpace fifth component"},
        {"NSNamedColorSpace catalog:System name:7", "failed to find NSNamedColorSpace second component"},
    };
    for (const auto &[text, problem] : cases) {
        Platform::LogCapture log;
        EXPECT_FALSE(Color::vxw_colorWithString(text)) << qPrintable(text);
        EXPECT_THAT(log.messages(), ElementsAre(problem));
    }
}

TEST(Color, ArchivesOfOtherOriginGiveNone)
{
    for (const QByteArray &data :
         {QByteArray(), QByteArray("\x04\x0bstreamtyped\x81\xe8\x03"), QByteArray("GantrixColor2 x")})
        EXPECT_FALSE(Color::vxw_colorWithArchivedData(data));
}

TEST(Color, ComparesWhatIsSeen)
{
    EXPECT_TRUE(rgb(0.5, 0, 0).vxw_isEqualToColor(rgb(0.5005, 0, 0)));
    EXPECT_FALSE(rgb(0.5, 0, 0).vxw_isEqualToColor(rgb(0.502, 0, 0)));
    EXPECT_FALSE(rgb(0, 0, 0, 1).vxw_isEqualToColor(rgb(0, 0, 0, 0.9)));
    EXPECT_TRUE(gray(0.85).vxw_isEqualToColor(rgb(0.85, 0.85, 0.85)));
    EXPECT_TRUE(Color(Color::DeviceCMYK, {0, 1, 1, 0, 1}).vxw_isEqualToColor(rgb(1, 0, 0)));
    const Color named("System", "controlColor");
    EXPECT_FALSE(named.vxw_isEqualToColor(named));
}

TEST(Color, MultipliesAlpha)
{
    EXPECT_TRUE(gray(1, 0.5).vxw_colorByMultiplyingAlphaBy(0.5).vxw_isEqualToColor(rgb(1, 1, 1, 0.25)));
    EXPECT_TRUE(Color("System", "controlColor")
                    .vxw_colorByMultiplyingAlphaBy(0.5)
                    .vxw_isEqualToColor(rgb(0, 0, 0, 0)));
}

} // namespace
