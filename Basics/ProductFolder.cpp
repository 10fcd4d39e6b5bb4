#include "Basics/ProductFolder.h"

#include "Platform/Folders.h"

#include <QFile>

using namespace Platform;

QString applicationSupportFolder() { return Folders::data(); }

QString makeApplicationSupportFolder() { return Folders::makePrivateFolders(Folders::data()); }

QString pathOfLegacyFile(const QString &name)
{
    const QString older = Folders::olderData() + '/' + name;
    return QFile::exists(older) ? older : Folders::data() + '/' + name;
}
