#pragma once

#include "Platform/Linux/BusService.h"
#include "Platform/Linux/DesktopLayout.h"
#include "Platform/Linux/GnomeSources.h"

namespace Platform
{

/// GNOME's settings, which its portal tells.
class GnomeLayout : public DesktopLayout
{
public:
    explicit GnomeLayout(std::function<void()> changed);

private:
    void read(const QVariant &answer);
    qsizetype placeAmong(const QStringList &layouts) const override;
    void readInputMethods();
    void tellLayout();

    GnomeSources sources_;
    bool isTold_ = false;
    QByteArray options_;
    const std::shared_ptr<GnomeLayout *> self_ = std::make_shared<GnomeLayout *>(this);
    const BusService service_;
};

} // namespace Platform
