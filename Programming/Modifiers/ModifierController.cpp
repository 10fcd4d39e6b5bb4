#include "Programming/Modifiers/ModifierController.h"

#include "Programming/Modifiers/ModifierElement.h"

void ModifierController::registerModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    // Even a modifier that has gone keeps its memory for as long as it is listed.
    std::erase_if(modifiers_, [](const auto &each) { return each.expired(); });
    if (modifier && !hasRegisteredModifier(modifier.get()))
        modifiers_.push_back(modifier);
}

void ModifierController::unregisterModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    std::erase_if(modifiers_, [&](const auto &each) { return each.expired() || each.lock() == modifier; });
}

bool ModifierController::hasRegisteredModifier(const ModifierElement *modifier) const
{
    for (const auto &each : modifiers_)
        if (modifier && each.lock().get() == modifier)
            return true;
    return false;
}

std::vector<std::shared_ptr<ModifierElement>> ModifierController::modifierArray() const
{
    std::vector<std::shared_ptr<ModifierElement>> modifiers;
    for (const auto &each : modifiers_)
        if (auto modifier = each.lock())
            modifiers.push_back(std::move(modifier));
    return modifiers;
}

std::shared_ptr<ModifierElement> ModifierController::modifierAtIndex(size_t index) const
{
    const auto modifiers = modifierArray();
    return index < modifiers.size() ? modifiers[index] : nullptr;
}

void ModifierController::connectModifiersToElements(bool pasted)
{
    for (const auto &modifier : modifierArray())
        if (modifier->pasted() == pasted)
            modifier->connectToModifiedElements();
}

void ModifierController::disconnectModifiersFromElements()
{
    for (const auto &modifier : modifierArray())
        modifier->disconnectFromModifiedElements();
}
