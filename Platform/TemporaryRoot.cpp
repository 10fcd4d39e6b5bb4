#include "Platform/TemporaryRoot.h"

#include "Platform/Folders.h"
#include "Platform/ProcessEnd.h"

#include <QDir>

#include <cstdio>

namespace Platform
{

TemporaryRoot::TemporaryRoot()
{
    if (!isValid()) {
        std::fprintf(stderr, "Can't make a temporary folder: %s. Set TMPDIR to one that can be written.\n",
                     qPrintable(errorString()));
        endProcess(1);
    }
    Folders::setRoot(path());
    QDir().mkpath(Folders::home());
}

} // namespace Platform
