#include "Editor/Forms/PropertiesController.h"
#include "Editor/Inspector/Panels/CollectionDropImageView.h"
#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Programming/Modifiers/ModifierElement.h"
#include "Programming/Output/PropertyElement.h"
#include "Programming/Page/BlockChoices.h"

#include <QDropEvent>

namespace Inspector
{

namespace
{

class Target : public ControlView
{
public:
    Target(PropertiesController &controller, const Control &control) : ControlView(controller, control)
    {
        label_->setMargin(4);
        layout_->addWidget(well_);
        addMain(label_);
        controller.setAcceptDrops(true);
        controller.installEventFilter(this);
    }

    void display(const QVariant &value) override
    {
        Elements targets;
        for (const auto &block : controller_.elements())
            targets.push_back(static_cast<PropertyElement &>(*block).targetCollection());
        const bool isMissing = controller_.values().value("HasMissingTarget").toBool();
        well_->setElements(targets, isMissing);

        const auto &target = targets.front();
        if (!value.isValid() || isMissing)
            label_->clear();
        else if (target && !target->title().isEmpty())
            label_->setText(target->title());
        else
            label_->setText(localized("Drag an item from the Programming list"));
    }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::DragEnter && event->type() != QEvent::Drop)
            return false;
        auto *drop = static_cast<QDropEvent *>(event);
        if (!drop->mimeData()->hasFormat(ElementCollectionIdentifiersPboardType))
            return false;
        const ProgrammingItems::Items items = ItemTransfer::draggedItems(*drop->mimeData());
        if (items.empty())
            return false;
        drop->setDropAction(Qt::CopyAction);
        drop->accept();
        if (event->type() == QEvent::Drop)
            write(items.front()->identifier());
        return true;
    }

    CollectionDropImageView *well_ = new CollectionDropImageView;
    QLabel *label_ = Widgets::label();
};

QString missingTarget(const Values &values)
{
    if (!values.value("HasMissingTarget").toBool())
        return {};
    if (!values.contains("LastTargetName"))
        return localized(
            "This building block was previously configured to control an item that can no longer be found.");
    return localized("This building block was previously configured to control an item named \"%@\" that can "
                     "no longer be found.",
                     values["LastTargetName"].toString());
}

Control enabled()
{
    return {{},
            "Enabled",
            CheckBox{"Enabled", int(EnabledState::Active), int(EnabledState::Disabled)},
            "Enable/disable the item"};
}

Controls collection() { return {{"Name", "Title", TextField::Title, "The name of the item"}, enabled()}; }

} // namespace

std::vector<Panel> programmingPanels()
{
    const PopUp action{{{stored(PropertyElement::NoAction), "Do Nothing"},
                        {stored(PropertyElement::Enable), "Enable"},
                        {stored(PropertyElement::Disable), "Disable"},
                        {stored(PropertyElement::Toggle), "Toggle"}}};
    const auto reset = [](PropertiesController &form) {
        for (const auto &page : form.elements())
            static_cast<ElementCollection &>(*page).resetChildValues();
    };
    return {
        {"ModifierPropertiesController",
         {"ModifierElement"},
         {{"Name", "Name", TextField::Line, "Name of the modifier"},
          {"Visibility", "Scope",
           RadioButtons{{{stored(ModifierElement::Global), "All Pages"},
                         {stored(ModifierElement::Group), "This Group"},
                         {stored(ModifierElement::Page), "This Page"}}},
           "The pages on which this modifier will be available to other building blocks"}}},
        {"PropertyElementPropertiesController",
         {"PropertyElement"},
         {{{}, "Target", custom<Target>()},
          {{}, nullptr, Remark{.text = missingTarget, .isAlert = true}},
          {"ON Action", "True Action", action,
           "This action will be performed when the building block's input turns ON"},
          {"OFF Action", "False Action", action,
           "This action will be performed when the building block's input turns OFF"}}},
        {"SafetyPropertiesController",
         {"SafetyElement"},
         {{"Action", "Action",
           RadioButtons{{{stored(SafetyChoices::NoAction), "Do Nothing"},
                         {stored(SafetyChoices::MasterDisable), "Master Disable"},
                         {stored(SafetyChoices::ResetKeyboard), "Reset Internal Keyboard"},
                         {stored(SafetyChoices::ResetMouse), "Reset Internal Mouse"}}},
           "This action is performed when the building block input turns ON"}}},
        {"PagePropertiesController",
         {"ElementPage"},
         collection() +
             Controls{{{},
                       "ResetBeforeEnable",
                       CheckBox{"Reset Before Enabling"},
                       "Reset building blocks before this page is enabled"},
                      {{},
                       "ResetBeforeDisable",
                       CheckBox{"Reset Before Disabling"},
                       "Reset building blocks before this page is disabled"},
                      {{}, nullptr, Button{"Reset Now", reset}, "Reset building blocks on this page"}}},
        {"GroupPropertiesController",
         {"ElementGroup"},
         collection() + Controls{{{},
                                  "ElementGroupProperty_ActivatesOnlyOneChild",
                                  CheckBox{"Activate Only One Item"},
                                  "Activate only the first item that can be active"},
                                 {{},
                                  "ProcessInfoEnabled",
                                  CheckBox{"Depend on Applications"},
                                  "Activate items based on the currently running applications"},
                                 applicationList(isOn("ProcessInfoEnabled"))}},
        {"ConfigPropertiesController",
         {"ControllerPage"},
         collection() +
             Controls{
                 {"Apply To", "MatchIndex", PopUp{deviceIndexes("MatchIndex", "All Devices")},
                  "Apply this configuration to all devices of the same type, or to a particular device"}}},
        {"VirtualDevicePropertiesController",
         {"VirtualDevice"},
         {{"Name", "Name", TextField::Name, "The name of the item"}, enabled()}},
    };
}

} // namespace Inspector
