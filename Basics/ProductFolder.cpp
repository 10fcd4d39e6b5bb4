#include "Basics/ProductFolder.h"

#include "Platform/Folders.h"
#include "Platform/Log.h"

using namespace Platform;

QString applicationSupportFolder() { return Folders::userLibrary() + "/Application Support/Gantrix"; }

void makeApplicationSupportFolder()
{
    for (const QString &folder : {Folders::userLibrary(), Folders::userLibrary() + "/Application Support",
                                  applicationSupportFolder()})
        if (!Folders::makePrivateFolder(folder))
            logLine(formatted("Failed to create '%@'", folder));
}
