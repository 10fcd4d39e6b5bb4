#pragma once

#include "Peribus/UsageTables.h"

#include "Platform/HID/HID.h"

#include <QHash>
#include <QString>

/// How well a usage is known.
enum class HIDUsageType {
    None = 0,    ///< no usage at all
    Known = 1,   ///< it has a name
    Unnamed = 2, ///< an unnamed usage of a public page
    Vendor = 3   ///< an unnamed usage of a maker's own page
};

/// Names usage pages, usages and element types.
class HIDNameFinder
{
public:
    static const HIDNameFinder &sharedNameFinder();

    explicit HIDNameFinder(const std::vector<UsagePage> &tables);

    QString nameForUsagePage(quint32 page) const;
    QString nameForUsagePage(quint32 page, quint32 usage) const;
    QString defaultUsageNameForUsagePage(quint32 page) const;
    bool doubtfulFlagForUsagePage(quint32 page, quint32 usage) const;
    bool spuriousFlagForUsagePage(quint32 page, quint32 usage) const;
    /// "Application" for usages that stand for a whole device, else nothing.
    QString nameOfCollectionWithUsagePage(quint32 page, quint32 usage) const;
    HIDUsageType hidUsageTypeForUsagePage(quint32 page, quint32 usage) const;

    static QString nameForType(Platform::HIDElementType type);

private:
    struct Usage {
        const char *name = nullptr;
        quint8 marks = 0;
    };
    struct Page {
        const UsagePage *table = nullptr;
        QHash<quint32, Usage> usages;
    };
    Usage usageOf(quint32 page, quint32 usage) const;
    const char *formatOf(quint32 page) const;

    QHash<quint32, Page> pages_;
};
