#pragma once

#include "Platform/Linux/BusService.h"
#include "Platform/Linux/DesktopLayout.h"

namespace Platform
{

/// KDE's service for layouts. It may be missing while the user has a single one.
class KdeLayout : public DesktopLayout
{
public:
    explicit KdeLayout(std::function<void()> changed) : DesktopLayout(std::move(changed)) {}

private:
    void read(const QVariant &answer);
    qsizetype placeAmong(const QStringList &) const override { return index_; }
    XkbNames namesOf(const QStringList &layout) const;

    int index_ = 0; ///< in the map and in the list of layouts, for which we ask next
    const BusService service_{
        {"org.kde.keyboard", "/Layouts", "org.kde.KeyboardLayouts", {"getLayout", "getLayoutsList"}},
        [this](const QVariant &answer) { read(answer); }};
};

} // namespace Platform
