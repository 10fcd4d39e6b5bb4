#include "Platform/Linux/LinuxHID.h"

#include "Platform/Bundle.h"
#include "Platform/HID/PadModels.h"

#include <QFile>
#include <QRegularExpression>

#include <gmock/gmock.h>

using namespace testing;

TEST(LinuxHIDTest, TellsAMissingNodeFromMissingRights)
{
    const auto advice = [](int error, bool isKeyboard = false) {
        return Platform::adviceForDeviceNode("Keypad", "/dev/hidraw3", error, isKeyboard).toStdString();
    };
    EXPECT_THAT(advice(EACCES), ContainsRegex("may not use Keypad .*hidraw3.*sudo .*GantrixDriverTool"));
    EXPECT_THAT(advice(EACCES, true), ContainsRegex("Resources/70-gantrix-keyboards.rules.*passwords"));
    EXPECT_THAT(advice(ENOENT), ContainsRegex("Keypad .*hidraw3 is missing"));
    EXPECT_THAT(advice(EIO), Not(HasSubstr("sudo"))) << "it would not help";
}

TEST(LinuxHIDTest, TheRuleNamesTheProductsThatHaveAModel)
{
    QFile rules(Platform::Bundle::resource("70-gantrix.rules"));
    ASSERT_TRUE(rules.open(QIODevice::ReadOnly));
    const QString text = rules.readAll();
    std::set<QString> named, known;
    for (const auto &match : QRegularExpression(R"x(\{id/product\}=="([^"]*)")x").globalMatch(text))
        for (const QString &product : match.captured(1).split('|'))
            named.insert(product);
    for (const quint32 product : Platform::productsOfPads())
        known.insert(QString::asprintf("%04x", product));
    EXPECT_THAT(named, ContainerEq(known));
}
