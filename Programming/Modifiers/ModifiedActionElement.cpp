#include "Programming/Modifiers/ModifiedActionElement.h"

#include "Basics/Localizers.h"
#include "Basics/ProgramRole.h"
#include "Platform/TextFormat.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Wiring/ConnectionController.h"

#include <algorithm>

using namespace Platform;

const Setting ModifiedActionElement::settings[] = {
    {.key = "UseIncorrectModifierValue",
     .field = &ModifiedActionElement::useIncorrectModifierValue_,
     .touches = Result},
    {.key = "IncorrectModifierValue",
     .field = &ModifiedActionElement::incorrectModifierValue_,
     .touches = Result},
    {.key = "UpdateOnModifierChange", .field = &ModifiedActionElement::updateOnModifierChange_},
    {.property = "CanSetUpdateOnModifierChange",
     .field = {&ModifiedActionElement::canSetUpdateOnModifierChangeProperty}},
    {.property = "CanSetUseIncorrectModifierValue",
     .field = {&ModifiedActionElement::canSetIncorrectModifierValueProperty}},
};

const ElementClass ModifiedActionElement::classObject{
    "ModifiedActionElement", ActionElement::classObject, nullptr, {.settings = settings}};

std::optional<qint32> ModifiedActionElement::gatedValue(qint32 ownValue) const
{
    if (modifiersSatisfied_)
        return ownValue;
    return useIncorrectModifierValue_ ? std::optional(incorrectModifierValue_) : std::nullopt;
}

bool ModifiedActionElement::modifierChanged(ModifierElement &) { return evaluateModifiers(); }

bool ModifiedActionElement::evaluateModifiers()
{
    const auto meets = [this](ModifierElement::Requirement requirement) {
        for (const auto &modifier : requiredModifiers(requirement)) {
            const bool isOn = modifier->valueFor(*this) != 0;
            // A modifier that the block itself feeds does not gate it.
            if (isOn != (requirement == ModifierElement::RequiredOn) && !modifier->hasCondition(this, true))
                return false;
        }
        return true;
    };
    const bool satisfied = meets(ModifierElement::RequiredOn) && meets(ModifierElement::RequiredOff);
    const bool changed = std::exchange(modifiersSatisfied_, satisfied) != satisfied;
    if (changed)
        redrawStatus();
    return changed;
}

void ModifiedActionElement::redrawStatus() const
{
    if (programRole() != ProgramRole::Editor)
        return; // with many blocks behind a layer key its press would take half as long again
    redraw();
    if (const auto itsPage = page())
        itsPage->flushPreview();
}

// The modifiers that it requires

void ModifiedActionElement::addRequiredModifier(ModifierElement &modifier,
                                                ModifierElement::Requirement requirement)
{
    const auto isModifier = [&](const auto &each) { return each.lock().get() == &modifier; };
    std::erase_if(required_[1 - requirement], isModifier);
    auto &modifiers = required_[requirement];
    if (std::any_of(modifiers.begin(), modifiers.end(), isModifier))
        return;
    modifiers.push_back(shared(&modifier));
    evaluateModifiers();
    redrawStatus();
}

void ModifiedActionElement::removeRequiredModifier(ModifierElement &modifier)
{
    for (auto &modifiers : required_)
        std::erase_if(modifiers, [&](const auto &each) { return each.lock().get() == &modifier; });
    evaluateModifiers();
    redrawStatus();
}

std::vector<std::shared_ptr<ModifierElement>>
ModifiedActionElement::requiredModifiers(ModifierElement::Requirement requirement) const
{
    std::vector<std::shared_ptr<ModifierElement>> modifiers;
    for (const auto &each : required_[requirement])
        if (auto modifier = each.lock())
            modifiers.push_back(std::move(modifier));
    return modifiers;
}

bool ModifiedActionElement::requiresModifierNamed(const QString &name,
                                                  ModifierElement::Requirement requirement) const
{
    const auto modifiers = requiredModifiers(requirement);
    return std::any_of(modifiers.begin(), modifiers.end(),
                       [&](const auto &each) { return each->name() == name; });
}

std::vector<std::shared_ptr<ModifierElement>> ModifiedActionElement::availableModifiers() const
{
    auto modifiers = ActionElement::availableModifiers();
    for (const auto requirement : {ModifierElement::RequiredOn, ModifierElement::RequiredOff})
        for (const auto &required : requiredModifiers(requirement))
            if (std::find(modifiers.begin(), modifiers.end(), required) == modifiers.end())
                modifiers.push_back(required);
    std::erase_if(modifiers, [this](const auto &modifier) { return modifier->hasCondition(this, true); });
    std::sort(modifiers.begin(), modifiers.end(),
              [](const auto &one, const auto &other) { return one->compareNameTo(*other) < 0; });
    return modifiers;
}

// Its place in the tree

void ModifiedActionElement::willBeAddedToParent(ElementCollection *newParent)
{
    ActionElement::willBeAddedToParent(newParent);
    if (newParent)
        return;
    for (const auto requirement : {ModifierElement::RequiredOn, ModifierElement::RequiredOff})
        for (const auto &modifier : requiredModifiers(requirement))
            modifier->doRemoveIdentifier(identifier());
}

void ModifiedActionElement::wasAddedToParent()
{
    ActionElement::wasAddedToParent();
    evaluateModifiers();
}

void ModifiedActionElement::settingChanged(const Setting &setting)
{
    ActionElement::settingChanged(setting);
    // Whether the block follows its modifiers decides what they reach.
    if (setting.key == "UpdateOnModifierChange")
        ++ConnectionController::wiring;
}

QStringList ModifiedActionElement::settingsLines() const
{
    QStringList lines = ActionElement::settingsLines();
    if (!canSetModifierRequirements())
        return lines;

    QStringList required;
    for (const auto requirement : {ModifierElement::RequiredOn, ModifierElement::RequiredOff})
        for (const auto &modifier : requiredModifiers(requirement))
            required << formatted(
                "%@ (%@)", modifier->name(),
                (requirement == ModifierElement::RequiredOn ? localized("ON") : localized("OFF")));
    lines << (required.isEmpty() ? localized("Modifiers: None")
                                 : localized("Modifiers: ") + required.join(", "));
    lines << (updateOnModifierChange_ ? localized("Modifier Change: Update output")
                                      : localized("Modifier Change: Don't update output"));
    if (!useIncorrectModifierValue_)
        lines << localized("When Modifiers Are Incorrect: Current value");
    else if (minimumOutputValue() == 0 && maximumOutputValue() == 1)
        lines << (incorrectModifierValue_ ? localized("When Modifiers Are Incorrect: ON")
                                          : localized("When Modifiers Are Incorrect: OFF"));
    else
        lines << localized("When Modifiers Are Incorrect: %ld", incorrectModifierValue_);
    return lines;
}
