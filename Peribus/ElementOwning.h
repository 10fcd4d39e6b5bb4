#pragma once

#include "Peribus/VXHIDElement.h"

#include <vector>

/// What has elements: a device, or a location with those of its devices. Every query keeps their order.
class ElementOwning
{
public:
    using Elements = std::vector<std::shared_ptr<VXHIDElement>>;

    virtual ~ElementOwning() = default;

    virtual Elements elements() = 0;
    Elements elementsWithType(Platform::HIDElementType type);
    /// The mask is made of `HIDElement::TypeMask`.
    Elements elementsWithTypeMask(quint32 mask);
    /// Those that match what the dictionary says as numbers; none when that is nothing.
    Elements elementsWithCriteria(QVariantMap criteria);
    Elements elementsMatching(const HIDElement &element, quint32 fields);
    size_t countElementsOfType(Platform::HIDElementType type) { return elementsWithType(type).size(); }
    size_t countElementsOfTypeMask(quint32 mask) { return elementsWithTypeMask(mask).size(); }

    /// Inputs only.
    Elements buttons() { return inputs(&HIDElement::isButton); }
    Elements axes() { return inputs(&HIDElement::isAxis); }
    Elements sliders() { return inputs(&HIDElement::isSlider); }
    Elements dials() { return inputs(&HIDElement::isDial); }
    Elements wheels() { return inputs(&HIDElement::isWheel); }
    Elements hats() { return inputs(&HIDElement::isHat); }
    Elements vectors() { return inputs(&HIDElement::isVector); }

    /// The values of enabled elements are delivered.
    static void enableElements(const Elements &elements);
    static void disableElements(const Elements &elements);
    void enableElementsOfType(Platform::HIDElementType type) { enableElements(elementsWithType(type)); }
    void disableElementsOfType(Platform::HIDElementType type) { disableElements(elementsWithType(type)); }
    void enableAllElements() { enableElements(elements()); }
    void disableAllElements() { disableElements(elements()); }

private:
    Elements inputs(bool (HIDElement::*isWanted)() const);
};
