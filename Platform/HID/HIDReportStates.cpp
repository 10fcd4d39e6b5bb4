#include "Platform/HID/HIDReportStates.h"

#include <QtEndian>

#include <algorithm>
#include <cstring>

namespace Platform
{
namespace
{

constexpr size_t spareBytes = 8;

quint32 maskOf(quint32 size) { return size < 32 ? (1u << size) - 1 : ~0u; }

/// Up to 32 bits from any place.
quint32 bitsAt(const std::vector<quint8> &bytes, quint32 offset, quint32 size)
{
    const quint64 word = qFromLittleEndian<quint64>(bytes.data() + offset / 8);
    return static_cast<quint32>(word >> offset % 8) & maskOf(size);
}

void setBitsAt(std::vector<quint8> &bytes, quint32 offset, quint32 size, quint32 value)
{
    quint8 *place = bytes.data() + offset / 8;
    const quint64 mask = static_cast<quint64>(maskOf(size)) << offset % 8;
    const quint64 word = qFromLittleEndian<quint64>(place) & ~mask;
    qToLittleEndian(word | (static_cast<quint64>(value) << offset % 8 & mask), place);
}

/// Calls for each piece of up to 32 bits, with its offset and size.
template <class Call>
void forPieces(const HIDField &field, Call call)
{
    for (quint32 done = 0; done < field.size; done += 32)
        call(field.offset + done, std::min(field.size - done, 32u));
}

qint32 integerAt(const std::vector<quint8> &bytes, const HIDField &field, quint32 slot = 0)
{
    const quint32 bits = bitsAt(bytes, field.offset + slot * field.size, field.size);
    const quint32 unused = 32 - field.size;
    return field.hasSign ? static_cast<qint32>(bits << unused) >> unused : static_cast<qint32>(bits);
}

QByteArray bytesAt(const std::vector<quint8> &bytes, const HIDField &field)
{
    QByteArray result(static_cast<qsizetype>(field.size + 7) / 8, Qt::Uninitialized);
    for (quint32 i = 0; i < static_cast<quint32>(result.size()); ++i)
        result[i] = static_cast<char>(bitsAt(bytes, field.offset + 8 * i, std::min(field.size - 8 * i, 8u)));
    return result;
}

/// The cookie of the key that a slot's value names, or 0.
quint32 keyNamedBy(qint64 value, const HIDField &field)
{
    const qint64 index = value - field.firstKey;
    return index >= 0 && index < static_cast<qint64>(field.keys.size()) ? field.keys[index] : 0;
}

quint32 keyAt(const std::vector<quint8> &bytes, const HIDField &field, quint32 slot)
{
    return keyNamedBy(integerAt(bytes, field, slot), field);
}

void setKey(std::vector<quint8> &bytes, const HIDField &field, quint32 cookie, bool isPressed)
{
    const auto found = std::ranges::find(field.keys, cookie);
    const qint32 key = field.firstKey + static_cast<qint32>(found - field.keys.begin());
    const qint32 noKey = keyNamedBy(0, field) ? field.firstKey + static_cast<qint32>(field.keys.size()) : 0;

    const quint32 wanted = isPressed ? 0 : cookie;
    for (quint32 slot = 0; slot < field.slotCount; ++slot) {
        if (keyAt(bytes, field, slot) == wanted) {
            setBitsAt(bytes, field.offset + slot * field.size, field.size, isPressed ? key : noKey);
            return;
        }
    }
}

} // namespace

HIDReportStates::HIDReportStates(HIDDescriptor descriptor)
    : descriptor_(std::move(descriptor)), places_(descriptor_.elements.size() + 1), keyStates_(places_.size())
{
    states_.reserve(descriptor_.reports.size());
    for (const HIDReport &report : descriptor_.reports)
        addState(report);
    changes_.reserve(places_.size());
}

void HIDReportStates::addState(const HIDReport &report)
{
    State &state = states_.emplace_back();
    state.report = &report;
    state.now.resize(report.size() + spareBytes);
    state.now[0] = static_cast<quint8>(report.id);
    state.firstField.resize(report.size());
    state.isRelative.resize(report.size());

    quint32 byte = 0;
    for (size_t i = 0; i < report.fields.size(); ++i) {
        const HIDField &field = report.fields[i];
        for (; byte * 8 < field.end(); ++byte)
            state.firstField[byte] = i;
        if (field.relative)
            for (quint32 touched = field.offset / 8; touched * 8 < field.end(); ++touched)
                state.isRelative[touched] = true;

        // A hat that was never reported is at rest, not at its first position.
        if (field.cookie && report.type == HIDReportType::Input && field.size < 32) {
            const HIDElementInfo &element = descriptor_.elements[field.cookie - 1];
            if (element.nullState)
                setBitsAt(state.now, field.offset, field.size,
                          static_cast<quint32>(element.logicalMaximum) + 1);
        }

        places_[field.cookie] = {&state, &field};
        for (const quint32 key : field.keys)
            places_[key] = {&state, &field};
    }
    for (; byte < report.size(); ++byte)
        state.firstField[byte] = report.fields.size();
    places_[0] = {};
    state.before = state.now;
}

std::span<const HIDValue> HIDReportStates::receive(std::span<const quint8> report)
{
    changes_.clear();
    if (report.empty())
        return {};
    const quint32 id = descriptor_.hasReportIDs ? report[0] : 0;
    const auto found = std::ranges::find_if(states_, [id](const State &state) {
        return state.report->type == HIDReportType::Input && state.report->id == id;
    });
    if (found == states_.end())
        return {};

    State &state = *found;
    state.isKnown = true;
    state.now.swap(state.before);
    const size_t size = state.report->size();
    const size_t length = std::min(report.size(), size);
    std::copy_n(report.begin(), length, state.now.begin());
    std::fill(state.now.begin() + length, state.now.begin() + size, 0);

    const std::vector<HIDField> &fields = state.report->fields;
    size_t next = 0;
    for (size_t byte = 0; byte < size; ++byte) {
        const int changedBits = state.now[byte] ^ state.before[byte];
        if (!changedBits && !state.isRelative[byte])
            continue;
        next = std::max(next, state.firstField[byte]);
        for (; next < fields.size() && fields[next].offset < 8 * (byte + 1); ++next) {
            const HIDField &field = fields[next];
            const bool isStillButton =
                field.size == 1 && !field.relative && !(changedBits >> field.offset % 8 & 1);
            if (field.slotCount)
                compareKeys(state, field);
            else if (!isStillButton)
                compareValue(state, field);
        }
    }
    return changes_;
}

void HIDReportStates::compareValue(const State &state, const HIDField &field)
{
    bool isChanged = field.relative && (!field.isSilentAtRest || integerAt(state.now, field));
    forPieces(field, [&](quint32 offset, quint32 size) {
        isChanged = isChanged || bitsAt(state.now, offset, size) != bitsAt(state.before, offset, size);
    });
    if (!isChanged)
        return;
    if (field.countsSteps && bitsAt(state.before, field.offset, field.size) && integerAt(state.now, field))
        changes_.push_back({field.cookie, 0, {}});
    if (field.size <= 32)
        changes_.push_back({field.cookie, integerAt(state.now, field), {}});
    else
        changes_.push_back({field.cookie, 0, bytesAt(state.now, field)});
}

/// Releases come before presses. A key may stand in several slotCount.
void HIDReportStates::compareKeys(State &state, const HIDField &field)
{
    enum : quint8 { Released, Pressed, StaysPressed };

    for (quint32 slot = 0; slot < field.slotCount; ++slot) {
        const quint32 key = keyAt(state.now, field, slot);
        if (key && key == field.rollOver) {
            // Too many keys are pressed for the keyboard to tell which: those that were pressed count as
            // held.
            for (slot = 0; slot < field.slotCount; ++slot) {
                const quint32 offset = field.offset + slot * field.size;
                setBitsAt(state.now, offset, field.size, bitsAt(state.before, offset, field.size));
            }
            return;
        }
    }

    for (quint32 slot = 0; slot < field.slotCount; ++slot) {
        quint8 &key = keyStates_[keyAt(state.now, field, slot)];
        key = key == Released ? Released : StaysPressed;
    }
    for (quint32 slot = 0; slot < field.slotCount; ++slot) {
        const quint32 cookie = keyAt(state.before, field, slot);
        if (cookie && keyStates_[cookie] == Pressed) {
            keyStates_[cookie] = Released;
            changes_.push_back({cookie, 0, {}});
        }
    }
    for (quint32 slot = 0; slot < field.slotCount; ++slot) {
        const quint32 cookie = keyAt(state.now, field, slot);
        if (cookie && keyStates_[cookie] == Released)
            changes_.push_back({cookie, 1, {}});
        keyStates_[cookie] = cookie ? Pressed : Released;
    }
}

const HIDReportStates::Place &HIDReportStates::placeOf(quint32 cookie) const
{
    return places_[cookie < places_.size() ? cookie : 0];
}

const HIDReport *HIDReportStates::reportOf(quint32 cookie) const
{
    const State *state = placeOf(cookie).state;
    return state ? state->report : nullptr;
}

bool HIDReportStates::isKnown(quint32 cookie) const
{
    const State *state = placeOf(cookie).state;
    return state && state->isKnown;
}

void HIDReportStates::getValue(HIDValue &value) const
{
    const Place &place = placeOf(value.cookie);
    value.integer = 0;
    value.bytes.clear();
    if (place.field->slotCount)
        value.integer = keyStates_[value.cookie];
    else if (place.field->size <= 32)
        value.integer = integerAt(place.state->now, *place.field);
    else
        value.bytes = bytesAt(place.state->now, *place.field);
}

std::span<const quint8> HIDReportStates::setValue(const HIDValue &value)
{
    const Place &place = placeOf(value.cookie);
    const HIDField &field = *place.field;
    std::vector<quint8> &report = place.state->now;
    place.state->isKnown = true;
    if (field.slotCount) {
        setKey(report, field, value.cookie, value.integer != 0);
    } else if (value.bytes.isEmpty()) {
        // Longer than the integer is only a long element; its upper bits take the sign.
        forPieces(field, [&](quint32 offset, quint32 size) {
            const bool isFirst = offset == field.offset;
            setBitsAt(report, offset, size,
                      isFirst                              ? value.integer
                      : field.hasSign && value.integer < 0 ? ~0u
                                                           : 0);
        });
    } else {
        for (quint32 done = 0; done < field.size; done += 8) {
            const quint8 byte = done / 8 < value.bytes.size() ? value.bytes[done / 8] : 0;
            setBitsAt(report, field.offset + done, std::min(field.size - done, 8u), byte);
        }
    }
    return bytesOf(*place.state->report);
}

void HIDReportStates::replace(const HIDReport &report, std::span<const quint8> bytes)
{
    State &state = states_[&report - descriptor_.reports.data()];
    const size_t length = std::min<size_t>(bytes.size(), report.size());
    std::copy_n(bytes.begin(), length, state.now.begin());
    std::fill(state.now.begin() + length, state.now.end(), 0);
    state.isKnown = true;
}

std::span<const quint8> HIDReportStates::bytesOf(const HIDReport &report) const
{
    return std::span(states_[&report - descriptor_.reports.data()].now).first(report.size());
}

} // namespace Platform
