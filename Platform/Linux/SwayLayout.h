#pragma once

#include "Platform/Linux/DesktopLayout.h"

#include <QSocketNotifier>

namespace Platform
{

/// Sway's socket. There each keyboard has a layout of its own, so that of ours counts.
class SwayLayout : public DesktopLayout
{
public:
    SwayLayout(const QByteArray &path, std::function<void()> changed);
    ~SwayLayout() override;

private:
    void send(quint32 type, const QByteArray &contents);
    void receive();
    void readInputs(const QByteArray &inputs);

    const int socket_;
    QSocketNotifier notifier_;
    QByteArray received_;
};

} // namespace Platform
