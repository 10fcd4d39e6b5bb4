#pragma once

#include "Basics/CorvaneUndoManager.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Editor/Forms/FormTrial.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/Selection.h"
#include "Editor/Workspace/CollectionWSController.h"
#include "Editor/Workspace/WorkspaceView.h"
#include "Kit/Look.h"
#include "Programming/Tree/RootGroup.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>

#include <gtest/gtest.h>

/// The workspace over an empty programming.
class PaneWindow : public testing::Test
{
protected:
    PaneWindow()
    {
        Look::install();
        takeSheetPalette();
        root->hierarchyDidChange();
        root->enable();
        view.resize(900, 600);
        view.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&view));
    }
    ~PaneWindow() override
    {
        root->removeAllChildren();
        settle();
        undoManager->removeAllActions();
    }

    void undo() const
    {
        undoManager->undo();
        settle();
    }

    /// The model as one of the pads, under that name.
    static Platform::HIDModel padNamed(const QString &name, Platform::HIDModel model = HIDModels::pad())
    {
        model.vendorID = vendorOfPads;
        model.productID = quint16(0x7000 + name[0].unicode());
        model.manufacturer = "A.B. Tools";
        model.product = name;
        model.version = 0x10A;
        return model;
    }
    std::shared_ptr<HIDActivitySource> attach(Platform::SimulatedHID &device)
    {
        const auto source = Sources::attach(device, nextPort_ += 0x1'0000);
        settle();
        return source;
    }

    CollectionWSController &pane() const { return view.currentPane(); }
    PropertiesController &form() const
    {
        for (QWidget *child : pane().findChildren<QWidget *>())
            if (auto *found = dynamic_cast<PropertiesController *>(child))
                return *found;
        throw std::runtime_error("The pane has no form");
    }
    void type(const QString &field, const QString &text) const
    {
        FormTrial::type(named<QLineEdit>(pane(), field), text);
    }
    void choose(const QString &popUp, const QString &title) const
    {
        auto &box = named<QComboBox>(pane(), popUp);
        ASSERT_GE(box.findText(title), 0);
        FormTrial::choose(box, box.findText(title));
        settle();
    }
    void click(const QString &button) const
    {
        named<QAbstractButton>(pane(), button).click();
        settle();
    }
    /// In a small window and in a usual one.
    void addPictures(QList<QPixmap> &pictures)
    {
        for (const QSize size : {QSize(760, 420), QSize(900, 600)}) {
            view.resize(size);
            settle();
            pictures << view.grab();
        }
    }

    QListWidget &types() const { return named<QListWidget>(view, "Device Types"); }
    void chooseTypes(std::initializer_list<int> rows) const
    {
        FormTrial::choose(named<QComboBox>(view, "Category"), 1);
        types().clearSelection();
        for (const int row : rows)
            types().item(row)->setSelected(true);
        settle();
    }

    WorkspaceView view{new QWidget};
    const std::shared_ptr<RootGroup> root = RootGroup::defaultRootGroup();
    const std::shared_ptr<CorvaneUndoManager> undoManager = CorvaneUndoManager::currentUndoManager();
    KnownDevicesController &known = KnownDevicesController::sharedController();

private:
    quint32 nextPort_ = Platform::SimulatedHID::firstPort;
};
