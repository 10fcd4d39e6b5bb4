#include "Peribus/HIDNameFinder.h"

#include "Platform/TextFormat.h"

using namespace Platform;

namespace
{
constexpr quint32 firstVendorPage = 0xFF00;
constexpr quint32 endOfPages = 0xFFFF;
} // namespace

const HIDNameFinder &HIDNameFinder::sharedNameFinder()
{
    static const HIDNameFinder finder(usageTables());
    return finder;
}

HIDNameFinder::HIDNameFinder(const std::vector<UsagePage> &tables)
{
    for (const UsagePage &table : tables) {
        Page &page = pages_[table.page];
        page.table = &table;
        for (const UsageRun &run : table.runs)
            for (size_t i = 0; i < run.names.size(); ++i)
                if (run.names[i])
                    page.usages.insert(run.first + quint32(i), {run.names[i], run.marks});
    }
}

HIDNameFinder::Usage HIDNameFinder::usageOf(quint32 page, quint32 usage) const
{
    const auto found = pages_.constFind(page);
    return found == pages_.cend() ? Usage() : found->usages.value(usage);
}

const char *HIDNameFinder::formatOf(quint32 page) const
{
    const auto found = pages_.constFind(page);
    return found == pages_.cend() ? nullptr : found->table->usageNameFormat;
}

QString HIDNameFinder::nameForUsagePage(quint32 page) const
{
    const auto found = pages_.constFind(page);
    return found == pages_.cend() || page == 0 || page >= firstVendorPage ? "Custom Usage Page"
                                                                          : found->table->name;
}

QString HIDNameFinder::nameForUsagePage(quint32 page, quint32 usage) const
{
    if (page == 0 || usage == 0)
        return "Custom Device";
    if (const char *name = usageOf(page, usage).name)
        return name;
    if (const char *format = formatOf(page))
        return QString(format).replace("[.usage.]", QString::number(usage));
    return "Custom Device";
}

QString HIDNameFinder::defaultUsageNameForUsagePage(quint32 page) const
{
    if (page == 0)
        return "[ Undefined 0 ]";
    const auto found = pages_.constFind(page);
    if (found != pages_.cend() && found->table->defaultUsageName)
        return found->table->defaultUsageName;
    return formatted("[ Usage %4X:<default> ]", page & 0xFFFF);
}

bool HIDNameFinder::doubtfulFlagForUsagePage(quint32 page, quint32 usage) const
{
    return usageOf(page, usage).marks & Doubtful;
}

bool HIDNameFinder::spuriousFlagForUsagePage(quint32 page, quint32 usage) const
{
    return usageOf(page, usage).marks & Spurious;
}

QString HIDNameFinder::nameOfCollectionWithUsagePage(quint32 page, quint32 usage) const
{
    return usageOf(page, usage).marks & ApplicationCollection ? "Application" : QString();
}

HIDUsageType HIDNameFinder::hidUsageTypeForUsagePage(quint32 page, quint32 usage) const
{
    if (page == 0 || usage == 0)
        return HIDUsageType::None;
    if (usageOf(page, usage).name || formatOf(page))
        return HIDUsageType::Known;
    if (page >= endOfPages)
        return HIDUsageType::None;
    return page < firstVendorPage ? HIDUsageType::Unnamed : HIDUsageType::Vendor;
}

QString HIDNameFinder::nameForType(HIDElementType type)
{
    switch (type) {
    case HIDElementType::Misc:
        return "Miscellaneous Input";
    case HIDElementType::Button:
        return "Button Input";
    case HIDElementType::Axis:
        return "Axis Input";
    case HIDElementType::ScanCodes:
        return "Scan Code Input";
    case HIDElementType::Output:
        return "Output";
    case HIDElementType::Feature:
        return "Feature";
    case HIDElementType::Collection:
        return "Collection";
    }
    return "Unknown Type";
}
