#pragma once

#include "Platform/ResultCode.h"

#include <QString>

namespace Platform
{

/// Runs the scripts that documents hold. They are written in the language of another system, for which
/// neither machine has an interpreter, so every script is answered as unsupported.
class ScriptComponent
{
public:
    ResultCode execute(const QString &) { return resultUnsupported; }
};

} // namespace Platform
