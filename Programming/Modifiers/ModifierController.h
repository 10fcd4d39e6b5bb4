#pragma once

#include <QString>

#include <memory>
#include <vector>

class ModifierElement;

/// The Modifier blocks that one collection makes available, in the order in which they came.
class ModifierController
{
public:
    void registerModifier(const std::shared_ptr<ModifierElement> &modifier);
    void unregisterModifier(const std::shared_ptr<ModifierElement> &modifier);
    bool hasRegisteredModifier(const ModifierElement *modifier) const;

    std::vector<std::shared_ptr<ModifierElement>> modifierArray() const;
    std::shared_ptr<ModifierElement> modifierAtIndex(size_t index) const;

    void connectModifiersToElements(bool pasted);
    void disconnectModifiersFromElements();

private:
    std::vector<std::weak_ptr<ModifierElement>> modifiers_;
};
