#pragma once

#include <QTemporaryDir>

namespace Platform
{

/// A root of its own for all folders, with a home folder, for tests and for programs that run beside the
/// user's own. Where none can be made the program ends at once: it would write over the user's files.
class TemporaryRoot : public QTemporaryDir
{
public:
    TemporaryRoot();
};

} // namespace Platform
