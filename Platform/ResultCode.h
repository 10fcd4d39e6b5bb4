#pragma once

#include <QtGlobal>

namespace Platform
{

/// What calls to devices and services answer.
using ResultCode = quint32;
inline constexpr ResultCode resultSuccess = 0;
inline constexpr ResultCode resultBadArgument = 0xE00002BC;
inline constexpr ResultCode resultNoDevice = 0xE00002C0;
inline constexpr ResultCode resultExclusiveAccess = 0xE00002C5;
inline constexpr ResultCode resultUnsupported = 0xE00002C7;
inline constexpr ResultCode resultNotOpen = 0xE00002CD;
inline constexpr ResultCode resultError = 0xE00002BB;

} // namespace Platform
