#include "Programming/Sources/ControlElements.h"

#include <cstdlib>

const ElementClass ButtonElement::classObject{
    "ButtonElement",
    SourceElement::classObject,
    makeElement<ButtonElement>,
    {.type = "Button", .name = "Button", .icon = "GenericDevice", .outputs = {SourceElement::binaryOutput}}};
const ElementClass AxisElement::classObject{"AxisElement",
                                            SourceElement::classObject,
                                            makeElement<AxisElement>,
                                            {.type = "Axis", .name = "Axis", .icon = "GenericDevice"}};
const ElementClass HatswitchElement::classObject{
    "HatswitchElement",
    SourceElement::classObject,
    makeElement<HatswitchElement>,
    {.type = "Hatswitch", .name = "Hatswitch", .icon = "GenericDevice"}};

bool ButtonElement::isRepeated(qint32 value) const
{
    return filterRepeatedEvents_ && value == output().value() && value == output().carriedValue();
}

QString AxisElement::elementUserVisibleType() const
{
    return isHat() ? HatswitchElement::classObject.elementUserVisibleType()
                   : SourceElement::elementUserVisibleType();
}

QVariantMap AxisElement::dictRepresentation() const
{
    QVariantMap dictionary = SourceElement::dictRepresentation();
    if (isHat())
        dictionary.insert("Type", HatswitchElement::classObject.type);
    return dictionary;
}

bool AxisElement::showsChange(const HIDElement *axis, qint32 &lastShown, qint32 value)
{
    const bool isShown = !axis || axis->relative() || std::abs(axis->max() - axis->min()) < 10 ||
                         std::abs(qint64(lastShown) - value) >= 3;
    if (isShown)
        lastShown = value;
    return isShown;
}

void AxisElement::didChangeIdentity()
{
    const auto elementType = identity() ? identity()->elementType() : nullptr;
    detachedValue_ = elementType ? restingValue(*elementType) : 0;
}
