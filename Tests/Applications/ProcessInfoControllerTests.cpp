#include "Applications/ProcessInfoController.h"
#include "Applications/ProcessMonitor.h"
#include "Applications/TargetAppController.h"
#include "Basics/CorvaneUndoManager.h"
#include "Platform/Log.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

const QString a = "/Applications/A.app";
const QString b = "/Applications/B.app";

QVariantMap process(const QString &path, qint64 layer) { return {{"Path", path}, {"Layer", layer}}; }

class ProcessInfoControllerTest : public testing::Test
{
protected:
    ProcessInfoControllerTest() { ProcessMonitor::sharedProcessMonitor(); }

    static std::shared_ptr<ProcessInfoController> condition(const QVariantMap &dictionary)
    {
        const auto read = std::make_shared<ProcessInfoController>();
        return read->initWithDictionary(dictionary) ? read : nullptr;
    }
    static std::shared_ptr<ProcessInfoController> conditionOf(const QVariantList &processes, qint64 mode = 0)
    {
        return condition({{"Processes", processes}, {"Mode", mode}});
    }
    /// The requirements as "name layer".
    static QStringList wishes(const ProcessInfoController::Requirements &requirements)
    {
        QStringList texts;
        for (const auto &each : requirements)
            texts << each->displayName() + " " + QString::number(each->targetLayer());
        return texts;
    }
    static QStringList wishes(const ProcessInfoController &condition)
    {
        return wishes(condition.requirements());
    }

    SimulatedApplications &applications = testMachine().applications();
};

TEST_F(ProcessInfoControllerTest, HoldsWhenAnyOrAllRequirementsAreMet)
{
    std::vector<std::shared_ptr<ProcessInfoController>> conditions;
    for (const qint64 mode : {0, 1, 2})
        conditions.push_back(conditionOf({process(a, 0), process(b, 0)}, mode));
    const auto results = [&] {
        QString texts;
        for (const auto &each : conditions)
            texts += each->requirementsSatisfied() ? "Y" : "N";
        return texts;
    };
    int changes = 0;
    Observations observations;
    observations.observe(ProcessInfoControllerRequirementsSatisfiedChanged, conditions[1].get(),
                         [&](const auto &) { ++changes; });

    EXPECT_EQ(results(), "NNN");
    const Application running = applications.launch(a);
    EXPECT_EQ(results(), "YNN");
    applications.launch(b);
    EXPECT_EQ(results(), "YYN");
    applications.bringToFront(running);
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(conditionOf({}, 2)->requirementsSatisfied());

    conditions[2]->doChangeModeTo(ProcessInfoController::All);
    EXPECT_EQ(results(), "YYY");
}

TEST_F(ProcessInfoControllerTest, ReadsWhatItCan)
{
    const auto read =
        conditionOf({process(a, 1), 7, QVariantMap{{"Layer", 1}}, process(b, 3), process(a, 2)});
    EXPECT_THAT(wishes(*read), ElementsAre("A 1", "B 3"));
    EXPECT_TRUE(read->enabled());
    EXPECT_FALSE(read->dictRepresentation().contains("Enabled"));
    EXPECT_THAT(wishes(*condition(read->dictRepresentation())), ElementsAre("A 1", "B 3"));
    EXPECT_EQ(read->displayName(), "2 applications");
    EXPECT_EQ(read->settingsToolTip(), "Applications: \r\tA (Running in Foreground)\r\tB (Not Running)");
    EXPECT_EQ(ProcessInfoController().settingsToolTip(), "Applications: None");

    EXPECT_FALSE(condition({{"Enabled", "no"}})->enabled());
    for (const QVariantMap &unreadable :
         {QVariantMap{{"Mode", QVariantList()}}, {{"Processes", 1}}, {{"Enabled", QVariantMap()}}})
        EXPECT_FALSE(condition(unreadable));
}

TEST_F(ProcessInfoControllerTest, EditsCanBeUndone)
{
    const auto edited = conditionOf({process(a, 1), process(b, 1)});
    int changes = 0;
    Observations observations;
    observations.observe(ProcessInfoControllerChangedNotification, edited.get(),
                         [&](const auto &) { ++changes; });
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    const auto endStep = [&] {
        undoManager->endTurn();
        undoManager->clearLastTargetAndSelector();
    };

    edited->doAddProcessInfo(ProcessInfo::processInfoWithPath(a, 1));
    EXPECT_EQ(changes, 0) << "it is there already";
    edited->doAddProcessInfo(ProcessInfo::processInfoWithPath(a, 4));
    endStep();
    EXPECT_THAT(wishes(*edited), ElementsAre("B 1", "A 4"));
    EXPECT_TRUE(edited->requirementsSatisfied());
    edited->doRemoveProcessInfo(ProcessInfo::processInfoWithPath(a, 1));
    endStep();
    EXPECT_THAT(wishes(*edited), ElementsAre("B 1"));
    EXPECT_FALSE(edited->requirementsSatisfied());
    EXPECT_EQ(changes, 2);

    undoManager->undo();
    EXPECT_THAT(wishes(*edited), ElementsAre("B 1", "A 4"));
    EXPECT_TRUE(edited->requirementsSatisfied());
    undoManager->undo();
    EXPECT_THAT(wishes(*edited), ElementsAre("A 1", "B 1"));
    EXPECT_FALSE(edited->requirementsSatisfied());
    applications.bringToFront(applications.launch(b));
    EXPECT_TRUE(edited->requirementsSatisfied()) << "what undo brought back follows the applications";
}

TEST_F(ProcessInfoControllerTest, SeveralShowWhatTheyHaveInCommon)
{
    const auto one = conditionOf({process(a, 1), process(b, 1)});
    const auto other = conditionOf({process(a, 4)}, 1);
    const QVariantMap common = PropertyHolder::commonPropertiesOfObjects({one, other});
    EXPECT_THAT(common.keys(), ElementsAre("Enabled", "Processes"));
    EXPECT_THAT(wishes(common["Processes"].value<ProcessInfoController::Requirements>()), ElementsAre("A 6"));
    EXPECT_THAT(wishes(*one), ElementsAre("A 1", "B 1"));
}

TEST_F(ProcessInfoControllerTest, TakesTheConditionsOfOlderDocuments)
{
    const auto older = [](qint64 type) { return QVariantMap{{"Path", a}, {"Type", type}}; };
    const QVariantList all{older(0), older(1), QVariantMap{{"Path", a}}, "no requirement",
                           QVariantMap{{"Type", 1}}};
    const struct {
        QVariantMap dictionary;
        bool isEnabled;
        qint64 mode;
        QString layers;
    } cases[] = {
        {{{"Requirements", all}}, true, 0, "120"},
        {{{"Requirements", all}, {"Mode", 2}}, true, 1, "453"},
        {{{"Requirements", all}, {"Mode", 0}}, false, 0, "120"},
        {{{"Requirements", all}, {"Mode", 0}, {"Enabled", true}}, true, 0, "120"},
        {{{"Requirements", QVariantList()}}, false, 0, ""},
        {{{"Requirements", all}, {"Mode", 3}}, false, 0, ""},
        {{{"Requirements", all}, {"Mode", -1}}, false, 0, ""},
        {{{"Requirements", 1}}, false, 0, ""},
    };
    for (const auto &each : cases) {
        const LogCapture log;
        TargetAppController reader;
        const bool isRead = reader.initWithDictionary(each.dictionary);
        const auto converted = ProcessInfoController::initWithTargetController(isRead ? &reader : nullptr);
        ASSERT_TRUE(converted);
        EXPECT_EQ(converted->enabled(), each.isEnabled);
        EXPECT_EQ(converted->mode(), each.mode);
        QString layers;
        for (const QVariant &requirement : reader.conditionDictionary()["Processes"].toList())
            layers += isRead ? requirement.toMap()["Layer"].toString() : "";
        EXPECT_EQ(layers, each.layers);
        EXPECT_EQ(converted->requirementCount(), each.layers.isEmpty() ? 0 : 1)
            << "one application, three places";
    }
}

} // namespace
