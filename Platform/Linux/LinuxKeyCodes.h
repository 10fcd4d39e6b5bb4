#pragma once

#include <QtGlobal>

#include <vector>

/// What Linux calls the keys, buttons and consumer keys of the program. 0 stands for those that it doesn't
/// know.
namespace Platform
{

quint16 linuxKeyCode(quint16 virtualKeyCode);
quint16 linuxConsumerKeyCode(quint16 usage);
quint16 linuxButtonCode(int button);

/// All codes that the first two can answer.
std::vector<quint16> linuxKeyCodes();

} // namespace Platform
