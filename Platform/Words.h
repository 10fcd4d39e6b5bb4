#pragma once

#include <QString>

namespace Platform
{

/// The text with what things are called here in place of their names on the system that the tables of texts
/// were written for. Only for what users read: stored names never change.
QString inOwnWords(QString text);

} // namespace Platform
