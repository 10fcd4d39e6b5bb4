#pragma once

#include "Platform/Linux/ServiceLayout.h"

namespace Platform
{

/// KDE's service for layouts. It may be missing while the user has a single one, which the X server knows.
class KdeLayout : public ServiceLayout
{
public:
    explicit KdeLayout(std::function<void()> changed);

private:
    void read(const QVariant &answer) override;
    XkbNames namesOf(const QStringList &layout) const;

    int index_ = 0; ///< in the list of layouts, for which we ask next
};

} // namespace Platform
