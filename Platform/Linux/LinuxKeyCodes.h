#pragma once

#include <QtGlobal>

#include <vector>

/// What Linux calls the keys, buttons and consumer keys of the program. 0 stands for those that it doesn't
/// know.
namespace Platform
{

/// What X11 and Wayland add to the kernel's code of a key.
inline constexpr quint32 scanCodeOffset = 8;

quint16 linuxKeyCode(quint16 virtualKeyCode);
quint16 linuxConsumerKeyCode(quint16 usage);
quint16 linuxButtonCode(int button);

/// All codes that the first two can answer.
std::vector<quint16> linuxKeyCodes();

} // namespace Platform
