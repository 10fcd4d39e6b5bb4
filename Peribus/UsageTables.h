#pragma once

#include <QtGlobal>

#include <vector>

/// What is known of a usage beside its name.
enum UsageMark : quint8 {
    ApplicationCollection = 1, ///< stands for a whole device
    Doubtful = 2,              ///< devices declare it without having such a control
    Spurious = 4               ///< it is never a control
};

/// Usages whose numbers follow each other.
struct UsageRun {
    quint32 first;
    std::vector<const char *> names; ///< null leaves a number out
    quint8 marks = 0;                ///< of all of them
};

struct UsagePage {
    quint32 page;
    const char *name;
    std::vector<UsageRun> runs;
    const char *usageNameFormat = nullptr; ///< for all other usages; "[.usage.]" stands for the number
    const char *defaultUsageName = nullptr;
};

/// The names of the public USB HID usage tables, shortened where a key's label says it all. A control that
/// has no name here is not offered to the user. Names are unique within a page, because documents find
/// controls by them.
const std::vector<UsagePage> &usageTables();
