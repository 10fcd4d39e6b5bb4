#pragma once

#include "Devices/Controls/ActivitySourceValue.h"
#include "Devices/Types/ElementType.h"

/// The live value of one control.
class HIDElementValue : public ActivitySourceValue, public HIDEventHandler
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// Null when there is no such source or no such control.
    static std::shared_ptr<HIDElementValue>
    hidElementValueWithElement(const std::shared_ptr<ElementType> &elementType,
                               const std::shared_ptr<HIDActivitySource> &source);
    static std::shared_ptr<HIDElementValue>
    hidElementValueWithElementTypeID(qint64 typeID, const std::shared_ptr<HIDActivitySource> &source);
    HIDElementValue(const std::shared_ptr<ElementType> &elementType,
                    const std::shared_ptr<HIDActivitySource> &source);

    const ElementType &elementType() const { return *elementType_; }
    /// Whether the user has moved it. An absolute control trembles: a tenth of its range is not yet a move.
    bool isMove(qint64 from, qint64 to) const;

    bool startEvents() override;
    void stopEvents() override { registration_.reset(); }
    /// Asks the device while events are stopped.
    qint64 currentValue() override;
    qint64 minValue() const override;
    qint64 maxValue() const override;

    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override;

private:
    /// How the numbers in events become values.
    enum class Decoding {
        None,      ///< they are values
        OfType,    ///< by the element type
        ScrollDial ///< by the element type, which then tells where the dial stands: its value is how far it
                   ///< was turned
    };
    static Decoding decodingOf(const ElementType &elementType);

    qint64 decoded(const HIDValueEvent &event) const;
    qint64 turnOfDial(qint64 from, qint64 to) const;
    void readDevice();

    const std::shared_ptr<ElementType> elementType_;
    const Decoding decoding_;
    std::optional<qint64> lastInput_; ///< what the last event said
    HIDRegistration registration_;
};
