#pragma once

#include <QString>

/// Says in words what the simulated desktop notes of keys, such as "0.250 key 0x31 down".

/// The same with the key's name: "0.250 key Space down". Other events as they are.
QString withKeyName(const QString &event);

/// What the event types; empty unless it is the press of a key that types something.
QString textTypedBy(const QString &event);
