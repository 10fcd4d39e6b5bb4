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
    qsizetype placeAmong(const QStringList &layouts) const override;

    const int socket_;
    QSocketNotifier notifier_;
    QByteArray message_;  ///< as much of it as has come
    QStringList layouts_; ///< of our keyboard
    int place_ = 0;       ///< of the one that is on there
};

} // namespace Platform
