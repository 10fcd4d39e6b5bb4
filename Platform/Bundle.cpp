#include "Platform/Bundle.h"

#include <QDir>
#include <QLocale>
#include <QTranslator>

#include <memory>

#include <dlfcn.h>

namespace Platform::Bundle
{

namespace
{

QString &currentVersion()
{
    static QString version = PRODUCT_VERSION;
    return version;
}

/// Found from this library, so that all can be moved together: beside it in a build, and installed in
/// "share/gantrix" when it is in "lib/gantrix".
QString findResources()
{
    Dl_info library{};
    ::dladdr(reinterpret_cast<void *>(&findResources), &library);
    const QDir folder = QFileInfo(QFile::decodeName(library.dli_fname)).canonicalPath();
    return folder.exists("Resources") ? QFileInfo(folder, "Resources").canonicalFilePath()
                                      : QDir::cleanPath(folder.filePath("../../share/gantrix"));
}

/// All texts share one context, so that equal English texts have one translation.
constexpr auto context = "Gantrix";

std::unique_ptr<QTranslator> load(const QString &folder, const QLocale &user)
{
    auto translator = std::make_unique<QTranslator>();
    // Without a file for the user's language the texts stay English.
    if (!folder.isEmpty())
        (void)translator->load(user, context, "_", folder);
    return translator;
}

std::unique_ptr<QTranslator> &currentTranslator()
{
    static auto translator = load(resource("Translations"), QLocale::system());
    return translator;
}

} // namespace

QString version() { return currentVersion(); }

void setVersion(const QString &version) { currentVersion() = version; }

QString resource(const QString &name)
{
    static const QString folder = findResources();
    const QString path = folder + '/' + name;
    return QFileInfo::exists(path) ? path : QString();
}

QString localized(const QString &english)
{
    const QString translation = currentTranslator()->translate(context, english.toUtf8());
    return translation.isEmpty() ? english : translation;
}

void setTranslations(const QString &folder, const QLocale &user) { currentTranslator() = load(folder, user); }

} // namespace Platform::Bundle
