#include "Platform/HID/HIDDescriptor.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>

namespace Platform
{
namespace
{

// Descriptors come from outside. These bounds are far above what devices have. They decide which elements
// there are, and so are as fixed as the numbering.
constexpr size_t maxElements = 4000;
constexpr size_t maxUsages = 1024; // of one input, output or feature
constexpr size_t maxNesting = 64;  // of collections and of pushed states
constexpr quint64 maxReportBits = 16384 * 8;
constexpr quint32 maxSlots = 256;

constexpr quint32 genericDesktopPage = 0x01;
constexpr quint32 buttonPage = 0x09;
constexpr quint32 errorRollOver = 0x0007'0001;

// The upper six bits of an item's first byte: what it says, without the size of its data.
enum Tag : quint8 {
    Input = 0x80,
    Output = 0x90,
    Collection = 0xA0,
    Feature = 0xB0,
    EndCollection = 0xC0,

    UsagePage = 0x04,
    LogicalMinimum = 0x14,
    LogicalMaximum = 0x24,
    ReportSize = 0x74,
    ReportID = 0x84,
    ReportCount = 0x94,
    Push = 0xA4,
    Pop = 0xB4,

    Usage = 0x08,
    UsageMinimum = 0x18,
    UsageMaximum = 0x28,
    Delimiter = 0xA8,
};
constexpr quint8 longItem = 0xFE;

enum MainFlag : quint32 {
    Constant = 0x01,
    Variable = 0x02,
    Relative = 0x04,
    Wrapping = 0x08,
    NonLinear = 0x10,
    NoPreferredState = 0x20,
    NullState = 0x40,
};

struct Item {
    quint8 tag = 0;
    quint32 data = 0;
    qint32 signedData = 0;
};

/// Holds until it is changed, pushed or popped.
struct GlobalState {
    quint32 usagePage = 0;
    Item logicalMinimum;
    Item logicalMaximum;
    quint32 reportSize = 0;
    quint32 reportCount = 0;
    quint32 reportID = 0;
};

class Parser
{
public:
    HIDDescriptor parse(std::span<const quint8> bytes);

private:
    enum Group { Collections, Inputs, Outputs, Features };

    void handle(const Item &item);
    void addUsageRange();
    void openCollection();
    bool addReportItem(HIDReportType type, quint32 flags);
    void addKeys(HIDReport &report, const HIDElementInfo &common);
    void addValues(HIDReport &report, const HIDElementInfo &common);
    quint32 addElement(Group group, const HIDElementInfo &element);
    HIDReport &currentReport(HIDReportType type);
    HIDElementInfo commonInfo(quint32 flags) const;
    bool isKeyArray(HIDReportType type, quint32 flags, const HIDElementInfo &common) const;
    quint32 fullUsage(size_t index) const;
    void numberElements();

    HIDDescriptor result_;
    std::array<std::vector<HIDElementInfo>, 4> elements_;
    size_t elementCount_ = 0;

    GlobalState global_;
    std::vector<GlobalState> pushed_;
    size_t depth_ = 0;
    bool tooLong_ = false;

    // Local items hold for the next main item only. A usage with no page in its upper half takes the current
    // one.
    std::vector<quint32> usages_;
    std::optional<quint32> usageMinimum_;
    std::optional<quint32> usageMaximum_;
    std::optional<size_t> alternatives_; ///< where the usages of an open delimiter begin
};

HIDDescriptor Parser::parse(std::span<const quint8> bytes)
{
    while (!bytes.empty() && !tooLong_) {
        const quint8 head = bytes[0];
        if (head == longItem) {
            const size_t length = bytes.size() > 1 ? 3 + bytes[1] : 1;
            bytes = bytes.subspan(std::min(length, bytes.size()));
            continue;
        }
        const size_t size = (head & 3) == 3 ? 4 : head & 3;
        if (bytes.size() < 1 + size)
            break;
        Item item{static_cast<quint8>(head & ~3)};
        for (size_t i = 0; i < size; ++i)
            item.data |= static_cast<quint32>(bytes[1 + i]) << (8 * i);
        const int unused = 32 - 8 * static_cast<int>(size);
        item.signedData = size ? static_cast<qint32>(item.data << unused) >> unused : 0;
        bytes = bytes.subspan(1 + size);
        handle(item);
    }
    numberElements();
    return std::move(result_);
}

void Parser::handle(const Item &item)
{
    switch (item.tag) {
    case UsagePage:
        global_.usagePage = item.data & 0xFFFF;
        return;
    case LogicalMinimum:
        global_.logicalMinimum = item;
        return;
    case LogicalMaximum:
        global_.logicalMaximum = item;
        return;
    case ReportSize:
        global_.reportSize = item.data;
        return;
    case ReportCount:
        global_.reportCount = item.data;
        return;
    case ReportID:
        global_.reportID = item.data & 0xFF;
        result_.hasReportIDs = true;
        return;
    case Push:
        if (pushed_.size() < maxNesting)
            pushed_.push_back(global_);
        return;
    case Pop:
        if (!pushed_.empty()) {
            global_ = pushed_.back();
            pushed_.pop_back();
        }
        return;

    case Usage:
        if (usages_.size() < maxUsages)
            usages_.push_back(item.data);
        return;
    case UsageMinimum:
        usageMinimum_ = item.data;
        addUsageRange();
        return;
    case UsageMaximum:
        usageMaximum_ = item.data;
        addUsageRange();
        return;
    case Delimiter:
        // Between delimiters stand several usages for one control, the preferred one first.
        if (item.data)
            alternatives_ = usages_.size();
        else if (alternatives_ && usages_.size() > *alternatives_)
            usages_.resize(*alternatives_ + 1);
        return;

    case Input:
        tooLong_ = !addReportItem(HIDReportType::Input, item.data);
        break;
    case Output:
        tooLong_ = !addReportItem(HIDReportType::Output, item.data);
        break;
    case Feature:
        tooLong_ = !addReportItem(HIDReportType::Feature, item.data);
        break;
    case Collection:
        openCollection();
        break;
    case EndCollection:
        depth_ -= depth_ > 0;
        break;
    default:
        return;
    }
    usages_.clear();
    usageMinimum_.reset();
    usageMaximum_.reset();
    alternatives_.reset();
}

void Parser::addUsageRange()
{
    if (!usageMinimum_ || !usageMaximum_)
        return;
    const quint32 page = *usageMinimum_ & 0xFFFF'0000;
    const quint32 last = *usageMaximum_ & 0xFFFF;
    for (quint32 usage = *usageMinimum_ & 0xFFFF; usage <= last && usages_.size() < maxUsages; ++usage)
        usages_.push_back(page | usage);
    usageMinimum_.reset();
    usageMaximum_.reset();
}

quint32 Parser::fullUsage(size_t index) const
{
    const quint32 usage = usages_[index];
    return usage >> 16 ? usage : global_.usagePage << 16 | usage;
}

void Parser::openCollection()
{
    const quint32 usage = usages_.empty() ? 0 : fullUsage(0);
    HIDElementInfo element;
    element.type = HIDElementType::Collection;
    element.usagePage = usage >> 16;
    element.usage = usage & 0xFFFF;
    element.reportID = global_.reportID;
    if (depth_ == 0)
        result_.topLevelCollections.push_back({element.usagePage, element.usage});
    if (depth_ < maxNesting)
        addElement(Collections, element);
    ++depth_;
}

/// Answers whether the report has room for it.
bool Parser::addReportItem(HIDReportType type, quint32 flags)
{
    HIDReport &report = currentReport(type);
    const quint64 bits = static_cast<quint64>(global_.reportSize) * global_.reportCount;
    if (report.bits + bits > maxReportBits)
        return false;
    if (bits == 0)
        return true;

    if (!(flags & Constant) && !usages_.empty()) {
        const HIDElementInfo common = commonInfo(flags);
        if (isKeyArray(type, flags, common))
            addKeys(report, common);
        else
            addValues(report, common);
    }
    report.bits += static_cast<quint32>(bits);
    return true;
}

HIDElementInfo Parser::commonInfo(quint32 flags) const
{
    HIDElementInfo info;
    info.reportID = global_.reportID;
    info.size = global_.reportSize;
    info.logicalMinimum = global_.logicalMinimum.signedData;
    // Many devices write 255 as the one byte FF, which is -1 only where the minimum is negative too.
    info.logicalMaximum = info.logicalMinimum < 0
                              ? global_.logicalMaximum.signedData
                              : static_cast<qint32>(std::min<quint32>(global_.logicalMaximum.data,
                                                                      std::numeric_limits<qint32>::max()));
    info.relative = flags & Relative;
    info.wrapping = flags & Wrapping;
    info.nonLinear = flags & NonLinear;
    info.preferredState = !(flags & NoPreferredState);
    info.nullState = flags & NullState;
    return info;
}

/// Some devices declare plain data as an array. It gives itself away by having room for every usage and
/// values that name none.
bool Parser::isKeyArray(HIDReportType type, quint32 flags, const HIDElementInfo &common) const
{
    if (type != HIDReportType::Input || flags & Variable || global_.reportSize > 32)
        return false;
    const qint64 values = static_cast<qint64>(common.logicalMaximum) - common.logicalMinimum + 1;
    return global_.reportCount < usages_.size() || values <= static_cast<qint64>(usages_.size());
}

void Parser::addKeys(HIDReport &report, const HIDElementInfo &common)
{
    HIDField field;
    field.offset = report.bits;
    field.size = global_.reportSize;
    field.slotCount = std::min(global_.reportCount, maxSlots);
    field.hasSign = common.logicalMinimum < 0;
    field.firstKey = common.logicalMinimum;

    HIDElementInfo key = common;
    key.type = HIDElementType::Button;
    key.size = 1;
    key.logicalMinimum = 0;
    key.logicalMaximum = 1;
    for (size_t i = 0; i < usages_.size(); ++i) {
        const quint32 usage = fullUsage(i);
        key.usagePage = usage >> 16;
        key.usage = usage & 0xFFFF;
        field.keys.push_back(key.usage ? addElement(Inputs, key) : 0);
        if (usage == errorRollOver)
            field.rollOver = field.keys.back();
    }
    report.fields.push_back(std::move(field));
}

HIDElementType inputType(const HIDElementInfo &element)
{
    if (element.size == 1 || element.usagePage == buttonPage)
        return HIDElementType::Button;
    const bool isAxis =
        element.usagePage == genericDesktopPage && element.usage >= 0x30 && element.usage <= 0x38;
    return isAxis ? HIDElementType::Axis : HIDElementType::Misc;
}

void Parser::addValues(HIDReport &report, const HIDElementInfo &common)
{
    const size_t count = std::min<size_t>(usages_.size(), global_.reportCount);
    for (size_t i = 0; i < count; ++i) {
        HIDElementInfo element = common;
        element.usagePage = fullUsage(i) >> 16;
        element.usage = fullUsage(i) & 0xFFFF;
        if (usages_.size() == 1)
            element.size *= global_.reportCount;

        Group group = Inputs;
        if (report.type == HIDReportType::Input) {
            element.type = inputType(element);
        } else if (report.type == HIDReportType::Output) {
            element.type = HIDElementType::Output;
            group = Outputs;
        } else {
            element.type = HIDElementType::Feature;
            group = Features;
        }

        HIDField field;
        field.offset = report.bits + static_cast<quint32>(i) * global_.reportSize;
        field.size = element.size;
        field.relative = element.relative;
        field.hasSign = element.logicalMinimum < 0;
        field.cookie = addElement(group, element);
        if (field.cookie)
            report.fields.push_back(std::move(field));
    }
}

/// The element's number in its group, from 1, or 0 when there is no room.
quint32 Parser::addElement(Group group, const HIDElementInfo &element)
{
    if (elementCount_ == maxElements)
        return 0;
    ++elementCount_;
    elements_[group].push_back(element);
    return static_cast<quint32>(elements_[group].size());
}

HIDReport &Parser::currentReport(HIDReportType type)
{
    for (HIDReport &report : result_.reports)
        if (report.type == type && report.id == global_.reportID)
            return report;
    return result_.reports.emplace_back(HIDReport{type, global_.reportID, global_.reportID ? 8u : 0u, {}});
}

/// Numbers in a group become cookies once it is known how many elements the groups before it have.
void Parser::numberElements()
{
    std::array<quint32, 4> before{};
    for (size_t group = 0; group < elements_.size(); ++group) {
        before[group] = static_cast<quint32>(result_.elements.size());
        for (HIDElementInfo &element : elements_[group]) {
            element.cookie = static_cast<quint32>(result_.elements.size()) + 1;
            result_.elements.push_back(element);
        }
    }
    for (HIDReport &report : result_.reports) {
        const quint32 shift = before[Inputs + static_cast<int>(report.type)];
        const auto makeCookie = [shift](quint32 &number) { number += number ? shift : 0; };
        for (HIDField &field : report.fields) {
            makeCookie(field.cookie);
            makeCookie(field.rollOver);
            std::ranges::for_each(field.keys, makeCookie);
        }
    }
}

} // namespace

const HIDReport *HIDDescriptor::report(HIDReportType type, quint32 id) const
{
    const auto found = std::ranges::find_if(
        reports, [&](const HIDReport &report) { return report.type == type && report.id == id; });
    return found == reports.end() ? nullptr : &*found;
}

HIDDescriptor parseHIDDescriptor(std::span<const quint8> bytes) { return Parser().parse(bytes); }

} // namespace Platform
