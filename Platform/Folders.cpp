#include "Platform/Folders.h"

#include <QDir>

#include <sys/stat.h>

namespace Platform::Folders
{

namespace
{
QString &root()
{
    static QString path;
    return path;
}
} // namespace

void setRoot(const QString &path) { root() = path; }

QString home() { return root().isEmpty() ? QDir::homePath() : root() + "/home"; }
QString userLibrary() { return home() + "/Library"; }
QString localLibrary() { return root() + "/Library"; }
QString users() { return root().isEmpty() ? "/home" : root(); }

bool makePrivateFolder(const QString &path)
{
    return ::mkdir(QFile::encodeName(path).constData(), 0700) == 0 || QFileInfo(path).isDir();
}

QString anonymized(const QString &text)
{
    // An account without a folder of its own has the root folder as its home.
    if (home() == "/")
        return text;
    return QString(text).replace(home(), users() + "/USER", Qt::CaseInsensitive);
}

} // namespace Platform::Folders
