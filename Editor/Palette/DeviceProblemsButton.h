#pragma once

#include "Kit/Deferred.h"
#include "Platform/Notifications.h"

#include <QPushButton>

/// Is there while a device can't be opened or a virtual one can't be made, also one that the palette doesn't
/// list. It tells which, and what to do about it.
class DeviceProblemsButton : public QPushButton
{
public:
    explicit DeviceProblemsButton(QWidget *parent);

private:
    void follow();

    OnceAfterTurn refresh_{[this] { follow(); }};
    Platform::Observations observations_;
};
