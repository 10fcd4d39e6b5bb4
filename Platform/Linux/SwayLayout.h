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
    void connect(const QByteArray &path);
    void hangUp();
    void send(quint32 type, const QByteArray &contents);
    void receive();
    void readInputs(const QByteArray &inputs);

    const int socket_;
    QSocketNotifier notifier_;
    QByteArray message_; ///< as much of it as has come
};

} // namespace Platform
