#include "Peribus/ElementOwning.h"

#include "Platform/PropertyLists/Values.h"

using namespace Platform;

namespace
{

template <class Test>
ElementOwning::Elements filtered(ElementOwning::Elements elements, const Test &isWanted)
{
    std::erase_if(elements, [&](const auto &element) { return !isWanted(*element); });
    return elements;
}

} // namespace

ElementOwning::Elements ElementOwning::elementsWithType(HIDElementType type)
{
    return filtered(elements(), [&](const HIDElement &element) { return element.type() == type; });
}

ElementOwning::Elements ElementOwning::elementsWithTypeMask(quint32 mask)
{
    return filtered(elements(), [&](const HIDElement &element) { return element.typeMatchesMask(mask); });
}

ElementOwning::Elements ElementOwning::elementsWithCriteria(QVariantMap criteria)
{
    criteria.removeIf([](const auto &entry) { return !isNumber(entry.value()); });
    return filtered(elements(), [&](const HIDElement &element) { return element.matchesCriteria(criteria); });
}

ElementOwning::Elements ElementOwning::elementsMatching(const HIDElement &other, quint32 fields)
{
    return filtered(elements(), [&](const HIDElement &element) { return element.matches(other, fields); });
}

ElementOwning::Elements ElementOwning::inputs(bool (HIDElement::*isWanted)() const)
{
    return filtered(elementsWithTypeMask(HIDElement::Inputs),
                    [&](const HIDElement &element) { return (element.*isWanted)(); });
}

void ElementOwning::enableElements(const Elements &elements)
{
    for (const auto &element : elements)
        element->enable();
}

void ElementOwning::disableElements(const Elements &elements)
{
    for (const auto &element : elements)
        element->disable();
}
