#pragma once

#include "Platform/Linux/ServiceLayout.h"

namespace Platform
{

/// GNOME's settings, which its portal tells: the input source that was used last is on.
class GnomeLayout : public ServiceLayout
{
public:
    explicit GnomeLayout(std::function<void()> changed);

private:
    void read(const QVariant &answer) override;
};

} // namespace Platform
