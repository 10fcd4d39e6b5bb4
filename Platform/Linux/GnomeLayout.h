#pragma once

#include "Platform/Linux/GnomeSources.h"
#include "Platform/Linux/ServiceLayout.h"

namespace Platform
{

/// GNOME's settings, which its portal tells.
class GnomeLayout : public ServiceLayout
{
public:
    explicit GnomeLayout(std::function<void()> changed);

private:
    void read(const QVariant &answer) override;
    qsizetype placeAmong(const QStringList &layouts) const override;
    void readInputMethods();
    void tellLayout();

    GnomeSources sources_;
    bool isTold_ = false;
    QByteArray options_;
    const std::shared_ptr<GnomeLayout *> self_ = std::make_shared<GnomeLayout *>(this);
};

} // namespace Platform
