#pragma once

#include "Platform/Linux/DesktopLayout.h"

#include <QProcess>

namespace Platform
{

/// As sway's own program tells. There each keyboard has a layout of its own, so that of ours counts.
class SwayLayout : public DesktopLayout
{
public:
    explicit SwayLayout(std::function<void()> changed);
    ~SwayLayout() override;

private:
    void askIfChanged();
    void readInputs(const QByteArray &inputs);
    qsizetype placeAmong(const QStringList &layouts) const override;

    QProcess changes_;    ///< says something at each change, for as long as it runs
    QProcess inputs_;     ///< lists all devices, and ends
    QStringList layouts_; ///< of our keyboard
    int place_ = 0;       ///< of the one that is on there
};

} // namespace Platform
