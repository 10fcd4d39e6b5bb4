#include "Basics/ProductFolder.h"

#include "Platform/Folders.h"
#include "Platform/TextFormat.h"

#include <cerrno>

using namespace Platform;

QString applicationSupportFolder() { return Folders::userLibrary() + "/Application Support/Gantrix"; }

QString makeApplicationSupportFolder()
{
    for (const QString &folder : {Folders::userLibrary(), Folders::userLibrary() + "/Application Support",
                                  applicationSupportFolder()})
        if (!Folders::makePrivateFolder(folder)) {
            const QString reason = qt_error_string(errno);
            return formatted("Failed to create '%@': %@", folder, reason);
        }
    return {};
}
