#include "Simulator/KeyNames.h"

#include "Simulator/Scenario.h"
#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// As X has it: with Alt a key types the same as without, unless it is the AltGr key and the layout has one.
std::shared_ptr<const KeyboardLayoutData> layoutOfX(bool hasAltGr)
{
    KeyboardLayoutData layout = *SimulatedKeyboardLayouts::us();
    if (hasAltGr) {
        constexpr quint16 rightAlt = 0x3D, a = 0x00;
        layout.optionKey = rightAlt;
        layout.tables[layout.tableOfModifiers[KeyboardLayoutData::Option]][a].text = "æ";
    } else {
        layout.tableOfModifiers[KeyboardLayoutData::Option] = layout.tableOfModifiers[0];
    }
    return std::make_shared<const KeyboardLayoutData>(layout);
}

} // namespace

TEST(Transcript, TakesAltForAShortcutAndAltGrForText)
{
    Scenario scenario(testMachine());
    scenario.performAll(R"(device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
page Keys
block key Button control=pad:9/1
block left SingleKey "True Keys"=[65762, 65540, 4, 65576, 40, 226]
block right SingleKey "True Keys"=[65766, 65540, 4, 230]
block click "Mouse Button" Action=2
wire key>left>right>click
start
plug pad)");
    for (const auto &[hasAltGr, shown] :
         {std::pair(false, "(Alt+A)(Alt+Enter)(Alt+A)"), {true, "(Alt+A)(Alt+Enter)æ"}}) {
        testMachine().keyboardLayouts().choose(layoutOfX(hasAltGr));
        scenario.performAll("set pad 9/1 1\nwait 2\nset pad 9/1 0\nwait 0.1");
        EXPECT_EQ(Transcript().of(testMachine().desktop().takeEvents()),
                  QString(shown) + "(left button down)(left button up)");
    }
}

TEST(Transcript, ShowsTextAsTextAndAllElseInBrackets)
{
    const struct {
        const char *block, *shown;
    } cases[] = {
        {R"("Keyboard String" "True Text"="Él,\n\tô!")", "Él,\n\tô!"},
        {R"(SingleKey "True Keys"=[65760, 65542] "False Keys"=[6, 224])", "(Ctrl+C)"},
        {R"(SingleKey "True Keys"=[65761, 65762, 65616] "False Keys"=[80, 226, 225])",
         "(Shift+Alt+Left Arrow)"},
        {"SingleKey key=0x3E", "(F5)"},
        {"SingleKey key=0x29", "(Escape)"},
        {"SingleKey key=0xE1", "(Shift)"},
        {R"("Keyboard Keys" "True Keys"=[196842, 131306, 196979, 131443])", "(Volume Down)(Brightness Up)"},
        {"Beep", "(sound alert)"},
    };
    Scenario scenario(testMachine());
    scenario.performAll(
        "device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0\npage Keys");
    for (int button = 1; const auto &each : cases)
        scenario.performAll(QString("block key%1 Button control=pad:9/%1\nblock out%1 %2\nwire key%1>out%1")
                                .arg(button++)
                                .arg(each.block));
    scenario.performAll("layout accents\nstart\nplug pad");

    Transcript transcript;
    for (int button = 1; const auto &each : cases) {
        scenario.performAll(QString("set pad 9/%1 1\nwait 2\nset pad 9/%1 0\nwait 0.1").arg(button++));
        EXPECT_EQ(transcript.of(testMachine().desktop().takeEvents()), each.shown);
    }
}
