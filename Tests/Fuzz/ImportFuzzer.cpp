#include "Fuzzer.h"

#include "Basics/CorvaneUndoManager.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Transfer/ExportFile.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/TemporaryRoot.h"
#include "Simulator/Scenario.h"

#include <cstdio>

using namespace Platform;

namespace
{

/// A user whose pad types a letter, and holds Control until the second button is pressed again.
class User
{
public:
    User()
    {
        machine_ = std::make_unique<SimulatedMachine>();
        scenario_ = std::make_unique<Scenario>(*machine_);
        for (const char *line : {
                 R"(device pad 05F3:0405 "Maker" "Pad" 05010907A101 0509190129081500250175019508 8102 C0)",
                 R"(page "Mine")",
                 "block one Button control=pad:9/1",
                 "block letter SingleKey key=4",
                 "wire one>letter",
                 "block two Button control=pad:9/2",
                 "block mode Toggle",
                 "block control SingleKey key=0xE0",
                 "wire two>mode>control",
                 "start",
                 "plug pad",
             })
            scenario_->perform(line);
        usual_ = press();
    }

    /// What reaches the desktop, without the times.
    QStringList press()
    {
        scenario_->takeOutput();
        for (const char *line : {"set pad 9/1 1", "set pad 9/1 0", "set pad 9/2 1", "set pad 9/2 0",
                                 "set pad 9/2 1", "set pad 9/2 0", "wait 1"})
            scenario_->perform(line);
        QStringList output = scenario_->takeOutput();
        for (QString &event : output)
            event = event.section(' ', 1);
        return output;
    }

    void expectUsual(const char *when)
    {
        const QStringList output = press();
        if (output == usual_)
            return;
        std::fprintf(stderr, "%s the user's keys did this:\n%s\n", when, qPrintable(output.join('\n')));
        std::abort();
    }

    QByteArray exported() const
    {
        std::vector<std::shared_ptr<DeviceType>> types;
        for (const DeviceTypeVersions &versions :
             KnownDevicesController::sharedController().deviceTypesByStandardName())
            types.insert(types.end(), versions.begin(), versions.end());
        QVariantMap content = ExportFile::contentOfDeviceTypes(types, "Their names");
        content.insert(ExportFile::contentOf(RootGroup::defaultRootGroup()->children(), "What they do"));
        return *dataFromPropertyList(content);
    }

    QString file() const { return folder_.filePath("import.gantx"); }

private:
    const TemporaryRoot folder_;
    std::unique_ptr<SimulatedMachine> machine_;
    std::unique_ptr<Scenario> scenario_;
    QStringList usual_;
};

User &user()
{
    static User only;
    return only;
}

} // namespace

QByteArrayList validInputs() { return {user().exported()}; }

/// An import changes nothing for the keys that the user has programmed, neither while its group is disabled,
/// as it comes, nor when it was tried and thrown away.
void use(const QByteArray &input)
{
    const LogCapture log;
    User &anna = user();
    QFile file(anna.file());
    if (!file.open(QFile::WriteOnly) || file.write(input) != input.size())
        std::abort();
    file.close();

    const auto import = ExportFile::read(anna.file());
    if (!import)
        return;
    ExportFile::importDeviceTypes(*import);
    const ProgrammingItems::Items items = ProgrammingItems::importProgramming(*import->rootGroup);
    anna.expectUsual("After an import");
    ProgrammingItems::setEnabled(items, true);
    anna.press();
    ProgrammingItems::deleteItems(items);
    anna.expectUsual("After an import was thrown away");
    CorvaneUndoManager::currentUndoManager()->removeAllActions();
}
