#pragma once

#include "Editor/Forms/FormTrial.h"
#include "Editor/Inspector/InfoController.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/ItemTree.h"
#include "Kit/Look.h"
#include "Programming/Sources/SourceElement.h"
#include "Programming/VirtualDevices/VirtualDeviceKinds.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

/// An inspector, and a programming whose objects it shows.
class InspectorWindow : public ItemTree
{
protected:
    InspectorWindow()
    {
        Look::install();
        Commands::offer(&window, {{Command::Undo, [this] { undo(); },
                                   [this] { return CommandState{undoManager->canUndo()}; }},
                                  {Command::Redo, [this] { undoManager->redo(); },
                                   [this] { return CommandState{undoManager->canRedo()}; }}});
        for (const Command command : {Command::Undo, Command::Redo}) // for their keys
            window.addAction(Commands::action(command, nullptr, &window));
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    /// What gives a block of that class a control, or a device, that is not attached. The kind of a feature
    /// block follows from its control.
    static QVariantMap controlFor(const QString &className)
    {
        const struct {
            const char *ending;
            quint32 vendorID, productID, usage;
        } features[] = {{"Xkeys_Backlights", 0x05F3, 1, 1004},
                        {"Orbweaver_Backlights", 0x1532, 0x0113, 0x30},
                        {"DPISetting", 0x1038, 0x0777, 30},
                        {"PollingRate", 0x1038, 0x0777, 31},
                        {"PulseEffect", 0x1038, 0x0777, 48},
                        {"LEDIntensity", 0x1038, 0x0777, 49},
                        {"", 0x05F3, 1, 1}};
        const auto &[ending, vendorID, productID, usage] = *std::ranges::find_if(
            features, [&](const auto &each) { return className.endsWith(each.ending); });
        HIDDeviceFields device;
        device.vendorID = vendorID;
        device.productID = productID;
        device.product = "Pad";
        device.manufacturer = "Maker";
        HIDElementFields control;
        control.name = "Control";
        control.cookie = 7;
        control.usagePage = 0xFF00;
        control.usage = usage;
        control.logicalMaximum = 6;
        control.relative = className == "AxisElement";
        const auto record = std::make_shared<HIDDeviceAttributes>(device);
        if (className == "DeviceElement")
            return {{HIDDeviceAttributesKey, record->dictRepresentation(false)}};
        return {{HIDElementAttributesKey, HIDElementAttributes(control, record).dictRepresentation(true)}};
    }

    /// A block is read with what is stored, and then gets the settings.
    Item make(const char *className, const QVariantMap &settings = {}, const QVariantMap &stored = {})
    {
        const auto &itsClass = static_cast<const ElementClass &>(*Platform::classNamed(className));
        Item element;
        if (itsClass.isKindOf(ActionElement::classObject)) {
            QVariantMap dictionary = ActionElement::defaultDictionary(itsClass);
            dictionary.insert(stored);
            element = ActionElement::actionElementWithDictionary(dictionary);
            Platform::as<ElementCollection>(item("p"))->addChild(element);
        } else {
            element = itsClass.make ? Platform::as<CorvaneElement>(itsClass.make())
                                    : std::make_shared<VirtualMouse>();
            root->ElementCollection::addChild(element);
            element->setProperties({{"Title", "Item"}});
        }
        element->setProperties(settings);
        return element;
    }

    Item sampleOf(const Inspector::Panel &panel)
    {
        const char *className = panel.sample ? panel.sample : panel.classes.front();
        const bool hasDevice = Platform::classNamed(className)->isKindOf(SourceElement::classObject) ||
                               qstrcmp(className, "DeviceElement") == 0;
        QVariantMap stored = hasDevice ? controlFor(className) : QVariantMap();
        if (QByteArray(className).startsWith("BooleanFeatureElement_"))
            stored["OffValue"] = 2; // their values begin with 1
        const Item sample = make(className, {}, stored);
        EXPECT_EQ(Inspector::panelFor({sample}), &panel);
        return sample;
    }

    void select(const Items &selection) const
    {
        Selection::announce(selection);
        settle();
    }
    void undoAndShow() const
    {
        undo();
        settle();
    }

    template <class Widget>
    Widget &control(const QString &name) const
    {
        return named<Widget>(window, name);
    }
    bool says(const QString &text) const
    {
        return std::ranges::any_of(window.findChildren<QLabel *>(), [&](const QLabel *label) {
            return label->isVisible() && label->text() == text;
        });
    }

    static void type(QWidget &field, const QString &text) { FormTrial::type(field, text); }
    static void choose(QComboBox &popUp, int index) { FormTrial::choose(popUp, index); }

    /// Answers whether the widget took it.
    static bool drop(const QMimeData &data, QWidget &widget)
    {
        QDragEnterEvent enter({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QDropEvent event({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &enter);
        QApplication::sendEvent(&widget, &event);
        return event.isAccepted();
    }

    static QVariantMap valuesOf(const Item &element)
    {
        QVariantMap values;
        element->addPropertiesToDictionary(values);
        return values;
    }

    InfoController window{nullptr};
};
