#include "Editor/Workspace/Panes/PaneWindow.h"

#include "Editor/Transfer/ExportFile.h"
#include "Platform/Folders.h"
#include "Platform/PropertyLists/PropertyList.h"

#include <QClipboard>

using namespace Platform;

namespace
{

class DeviceTypesList : public PaneWindow
{
protected:
    std::string rows() const
    {
        QStringList texts;
        for (int row = 0; row < types().count(); ++row)
            texts << (types().item(row)->isSelected() ? "*" : "") +
                         types().item(row)->text().section(' ', 0, 0);
        return texts.join(' ').toStdString();
    }
    std::shared_ptr<DeviceType> shownType() const { return as<DeviceType>(view.currentPane().topic()); }

    SimulatedHID first{testMachine(), padNamed("Pad-2")}, second{testMachine(), padNamed("Board")};
};

} // namespace

TEST_F(DeviceTypesList, KeepsItsSelectionAndShowsOneType)
{
    SimulatedHID keyboard(testMachine(), HIDModels::keyboard());
    attach(keyboard);
    attach(first);
    FormTrial::choose(named<QComboBox>(view, "Category"), 1);
    EXPECT_EQ(rows(), "*Pad-2") << "the only one";
    const CollectionWSController *pane = &view.currentPane();
    attach(second);
    EXPECT_EQ(rows(), "Board *Pad-2");
    EXPECT_EQ(&view.currentPane(), pane);
    EXPECT_EQ(shownType()->product(), "Pad-2");
    EXPECT_EQ(view.currentController().defaultExportFilename(), "ABTools_Pad2_1523_28752_010A");

    Commands::perform(Command::SelectAll, &types());
    EXPECT_FALSE(shownType());
    Commands::perform(Command::CopyIdentifier, &types());
    EXPECT_EQ(QApplication::clipboard()->text(),
              "Board (A.B. Tools) 1523:28738:1:5 (010A)\nPad-2 (A.B. Tools) 1523:28752:1:5 (010A)");
    QTest::keyClick(&types(), Qt::Key_Escape);
    EXPECT_FALSE(Commands::state(Command::Export, &types()).enabled);
}

TEST_F(DeviceTypesList, UndoPutsBackOnlyWhatWasDeleted)
{
    attach(first);
    chooseTypes({0});
    shownType()->userProduct = "Mine";
    QTest::keyClick(&types(), Qt::Key_Delete);
    settle();
    EXPECT_EQ(rows(), "");
    EXPECT_FALSE(shownType());

    const auto source = attach(second);
    known.deviceTypeForDevice(*source->device())->userProduct = "Also mine";
    undo();
    ASSERT_EQ(rows(), "Board *Pad-2");
    EXPECT_EQ(source->name(), "Also mine");
    chooseTypes({1});
    EXPECT_EQ(shownType()->product(), "Mine");
    undoManager->redo();
    settle();
    EXPECT_EQ(rows(), "Board");

    undo();
    chooseTypes({0, 1});
    Commands::perform(Command::Delete, &types());
    settle();
    undo();
    EXPECT_EQ(rows(), "*Board *Pad-2") << "one step";
}

TEST_F(DeviceTypesList, AnImportBringsBackTheExportedNames)
{
    const auto source = attach(first);
    attach(second);
    chooseTypes({1});
    Sources::elementTypeOf(*source, 9, 3)->userName = "Fire";
    const CategoryController &category = view.currentController();
    EXPECT_EQ(category.scratchpadDictionary(true, {})["DeviceType"].toList().size(), 2);
    const QString path = Folders::home() + "/types.gantx";
    ASSERT_TRUE(writePropertyListFile(path, category.scratchpadDictionary(false, "With names")));
    Sources::elementTypeOf(*source, 9, 3)->userName = "Other";

    const auto import = ExportFile::read(path);
    EXPECT_EQ(import->deviceTypeName, "A.B. Tools Pad-2");
    EXPECT_EQ(import->deviceTypeDescription, "With names");
    ExportFile::importDeviceTypes(*import);
    settle();
    EXPECT_EQ(rows(), "Board *Pad-2");
    EXPECT_EQ(shownType()->elementTypeForUsagePage(9, 3, false)->name(), "Fire");

    // Of a device that was never met, the type is listed only when it was the file's purpose.
    QVariantMap stored = shownType()->dictRepresentation();
    stored[HIDDeviceProductIDKey] = 7;
    ExportFile::Import other = *ExportFile::read(path);
    other.deviceTypes = {DeviceType::withDictionary(stored, 410)};
    const auto group = as<ElementGroup>(other.rootGroup->childAtIndex(0));
    group->addChildren({std::make_shared<ElementGroup>()});
    ExportFile::importDeviceTypes(other);
    settle();
    EXPECT_EQ(types().count(), 2);
    group->removeAllChildren();
    ExportFile::importDeviceTypes(other);
    settle();
    EXPECT_EQ(types().count(), 3);
}
