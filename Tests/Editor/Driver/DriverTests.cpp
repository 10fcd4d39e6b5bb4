#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Editor/Driver/KextHelper.h"
#include "Editor/Shared/Commands.h"
#include "Engine/DriverState.h"
#include "Kit/VXStatusBar.h"
#include "Platform/Simulated/SimulatedDriver.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QClipboard>
#include <QMessageBox>

#include <gmock/gmock.h>

using namespace Platform;
using testing::HasSubstr;

namespace
{

class DriverTest : public testing::Test
{
protected:
    DriverTest() { testMachine().settle(); }

    void become(Driver::Status status)
    {
        driver_.present = {status, status == Driver::Works ? QStringList() : QStringList{"No keys."}};
        post(DriverChangedNotification);
        testMachine().settle();
        QApplication::sendPostedEvents();
    }
    void click(QAbstractButton &button)
    {
        button.click();
        testMachine().settle();
    }

    template <class Window>
    static Window *shown()
    {
        for (QWidget *window : QApplication::topLevelWidgets())
            if (auto *found = dynamic_cast<Window *>(window); found && found->isVisible())
                return found;
        return nullptr;
    }
    static VXStatusBarItem &item()
    {
        const VXStatusBar *bar = nullptr;
        for (const QWidget *widget : QApplication::allWidgets())
            bar = bar ? bar : dynamic_cast<const VXStatusBar *>(widget);
        return *bar->itemWithTag(1002);
    }

    SimulatedDriver &driver_ = static_cast<SimulatedDriver &>(testMachine().driver());
    const EditorDelegate editor_;
};

TEST_F(DriverTest, IsAskedForAfterTheStartAndTheWindowClosesWhenAllWorks)
{
    EXPECT_FALSE(item().isPresent());
    become(Driver::NotLoaded);
    EXPECT_TRUE(item().isPresent());
    testMachine().advance(2);
    ASSERT_TRUE(shown<KextHelper>());
    EXPECT_EQ(named<QLabel>(*shown<KextHelper>(), "What fails").text(), "No keys.");

    auto &request = named<QPushButton>(*shown<KextHelper>(), "Request Driver…");
    click(request);
    EXPECT_EQ(std::pair(request.text(), request.isEnabled()), std::pair(QString("Sending Request…"), false));
    testMachine().advance(3);
    EXPECT_TRUE(request.isEnabled());

    become(Driver::Works);
    EXPECT_FALSE(shown<KextHelper>() || shown<QMessageBox>() || item().isPresent());
}

TEST_F(DriverTest, ARequestThatComesToNothingLeavesAWayOn)
{
    become(Driver::NotLoaded);
    click(item());
    ASSERT_TRUE(shown<KextHelper>());
    const KextHelper &window = *shown<KextHelper>();
    auto &request = named<QPushButton>(window, "Request Driver…");
    using enum Driver::Answer;
    for (const auto answer : {NobodyToAsk, Cancelled, Refused, Failed, NobodyToAsk}) {
        driver_.answer = answer;
        click(request);
        EXPECT_TRUE(request.isEnabled());
        EXPECT_EQ(window.focusWidget(), &request) << "Return would cancel";
        const auto labels = window.findChildren<QLabel *>();
        const QLabel *result = *std::ranges::find(labels, "Result", &QWidget::accessibleName);
        EXPECT_EQ(result->isVisible(), answer == Refused || answer == Failed);
        EXPECT_EQ(window.findChild<QLineEdit *>()->isVisible(), answer == NobodyToAsk);
    }
    click(named<QPushButton>(window, "Copy"));
    EXPECT_EQ(QApplication::clipboard()->text(), driver_.command());

    click(named<QPushButton>(window, "Cancel"));
    ASSERT_TRUE(shown<QMessageBox>());
    EXPECT_THAT(shown<QMessageBox>()->informativeText().toStdString(), HasSubstr("No keys."));
}

TEST_F(DriverTest, ThePaletteLeadsToTheCommandWhereNobodyCanBeAsked)
{
    SimulatedHID pad(testMachine(), HIDModels::truePad());
    pad.openResult = resultExclusiveAccess;
    Sources::attach(pad);
    driver_.hasRequests = false;
    become(Driver::NotLoaded);
    click(named<QPushButton>(*EditorController::sharedController(), "Devices Unavailable…"));
    ASSERT_TRUE(shown<KextHelper>());
    EXPECT_TRUE(shown<KextHelper>()->findChild<QLineEdit *>()->isVisible());
}

TEST_F(DriverTest, ThereIsNothingToRequestOfAKernelWithoutTheModule)
{
    become(Driver::Missing);
    EXPECT_EQ(item().text(), "Driver Not Installed");
    click(item());
    EXPECT_FALSE(shown<KextHelper>());
    ASSERT_TRUE(shown<QMessageBox>());
    EXPECT_EQ(shown<QMessageBox>()->text(), "Gantrix Driver Missing");
}

} // namespace
