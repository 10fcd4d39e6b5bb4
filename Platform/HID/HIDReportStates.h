#pragma once

#include "Platform/HID/HIDDescriptor.h"

namespace Platform
{

/// How a device's controls stand, by the last report of each kind that came in or went out.
class HIDReportStates
{
public:
    explicit HIDReportStates(HIDDescriptor descriptor);
    HIDReportStates(const HIDReportStates &) = delete;
    HIDReportStates &operator=(const HIDReportStates &) = delete;

    const HIDDescriptor &descriptor() const { return descriptor_; }

    /// Takes an input report as it is on the wire and answers what it changes, in the order of the report.
    /// Relative elements are answered whenever their report comes. What is missing at the report's end counts
    /// as zeros. The answer holds until the next call.
    std::span<const HIDValue> receive(std::span<const quint8> report);

    /// The report that holds the element. Null for collections and for cookies that the device doesn't have.
    const HIDReport *reportOf(quint32 cookie) const;
    /// Whether a report of the element's kind was received, replaced or changed yet.
    bool isKnown(quint32 cookie) const;

    /// For the cookies that have a report.
    void getValue(HIDValue &value) const;
    /// Changes the element in its report and answers the whole report, as it is on the wire. A key is put
    /// into a free slot of its array, or taken out.
    std::span<const quint8> setValue(const HIDValue &value);
    /// Sets all elements of an output or feature report.
    void replace(const HIDReport &report, std::span<const quint8> bytes);
    /// The report of the descriptor as it stands, as it is on the wire.
    std::span<const quint8> bytesOf(const HIDReport &report) const;

private:
    struct State {
        const HIDReport *report = nullptr;
        // Longer than the report, so that eight bytes can be read at any place in it.
        std::vector<quint8> now;
        std::vector<quint8> before;
        /// For each byte the first field that ends behind the byte's start.
        std::vector<size_t> firstField;
        /// For each byte whether a relative value touches it.
        std::vector<bool> isRelative;
        bool isKnown = false;
    };
    struct Place {
        State *state = nullptr;
        const HIDField *field = nullptr;
    };

    void addState(const HIDReport &report);
    void compareValue(const State &state, const HIDField &field);
    void compareKeys(State &state, const HIDField &field);
    const Place &placeOf(quint32 cookie) const;

    const HIDDescriptor descriptor_;
    std::vector<State> states_;
    std::vector<Place> places_;     ///< the first is for cookie 0, which nothing has
    std::vector<quint8> keyStates_; ///< by cookie
    std::vector<HIDValue> changes_;
};

} // namespace Platform
