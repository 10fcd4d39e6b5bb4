#include "Platform/Bundle.h"

#include "Platform/Words.h"

#include <QFileInfo>
#include <QLocale>
#include <QTranslator>

#include <memory>

namespace Platform::Bundle
{

namespace
{

QString &currentVersion()
{
    static QString version = PRODUCT_VERSION;
    return version;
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
    const QString path = QStringLiteral(RESOURCES_FOLDER "/") + name;
    return QFileInfo::exists(path) ? path : QString();
}

QString localized(const QString &english)
{
    const QString translation = currentTranslator()->translate(context, english.toUtf8());
    return inOwnWords(translation.isEmpty() ? english : translation);
}

void setTranslations(const QString &folder, const QLocale &user) { currentTranslator() = load(folder, user); }

} // namespace Platform::Bundle
