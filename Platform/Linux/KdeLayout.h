#pragma once

#include "Platform/Linux/ServiceLayout.h"

namespace Platform
{

/// KDE's service for layouts. It may be missing while the user has a single one.
class KdeLayout : public ServiceLayout
{
public:
    explicit KdeLayout(std::function<void()> changed);

private:
    void read(const QVariant &answer) override;
    qsizetype placeAmong(const QStringList &) const override { return index_; }
    XkbNames namesOf(const QStringList &layout) const;

    int index_ = 0; ///< in the map and in the list of layouts, for which we ask next
};

} // namespace Platform
