#pragma once

#include <QStringList>

/// Says in words what the simulated desktop notes of keys, such as "0.250 key 0x31 down".

/// The same with the key's name: "0.250 key Space down". Other events as they are.
QString withKeyName(const QString &event);

/// Events for people to read: text as text, and all else in brackets, such as "(Ctrl+C)".
class Transcript
{
public:
    /// The events go on from those of the last call.
    QString of(const QStringList &events);

private:
    QString of(const QString &event);

    bool isModifierAlone_ = false; ///< no other key was pressed since
    int deadKeyState_ = 0;         ///< of the key before, which changes the next one's text
};
