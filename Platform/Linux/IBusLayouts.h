#pragma once

#include <QHash>
#include <QString>

namespace Platform
{

/// The keyboard layouts that IBus's input methods ask for, by the methods' names: "kr+kr104" for "hangul".
/// Those that leave the user's layout on are missing, and so are those that only a program could describe.
/// Reads files that are not ours.
QHash<QString, QString> layoutsOfInputMethods();

} // namespace Platform
