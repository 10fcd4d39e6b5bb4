#include "Basics/TextAdditions.h"

QString vx_stringByAbbreviatingWithTildeInPath(const QString &path)
{
    const QString home = Platform::Folders::home();
    const QString rest = path.mid(home.size());
    const bool isInside =
        path.startsWith(home, Qt::CaseInsensitive) && (rest.isEmpty() || rest.startsWith('/'));
    return isInside ? '~' + rest : path;
}
