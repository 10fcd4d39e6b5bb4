#pragma once

#include "Editor/Forms/FormTrial.h"
#include "Editor/Inspector/InfoController.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/ItemTree.h"
#include "Kit/Look.h"
#include "Programming/Page/ActionElement.h"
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
        Commands::offer(&window, {{Command::Undo, [this] { undo(); }}});
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    Item make(const char *className, const QVariantMap &settings = {})
    {
        const auto &itsClass = static_cast<const ElementClass &>(*Platform::classNamed(className));
        Item element;
        if (itsClass.isKindOf(ActionElement::classObject)) {
            element = ActionElement::actionElementWithDictionary(ActionElement::defaultDictionary(itsClass));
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
        return make(panel.sample ? panel.sample : panel.classes.front());
    }

    void settle() const
    {
        undoManager->endTurn();
        testMachine().settle();
        QApplication::processEvents();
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

    void type(QWidget &field, const QString &text) const
    {
        FormTrial::type(field, text, [this] { settle(); });
    }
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
