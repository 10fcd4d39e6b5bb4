#include "Platform/Bundle.h"

#include <QFileInfo>
#include <QLocale>
#include <QTranslator>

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

void load(QTranslator &translator, const QString &folder, const QLocale &user)
{
    // Without a file for the user's language the texts stay English.
    (void)translator.load(user, context, "_", folder);
}

QTranslator &currentTranslator()
{
    static QTranslator translator;
    static const bool loaded = (load(translator, resource("Translations"), QLocale::system()), true);
    (void)loaded;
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
    const QString translation = currentTranslator().translate(context, english.toUtf8());
    return translation.isEmpty() ? english : translation;
}

void setTranslations(const QString &folder, const QLocale &user) { load(currentTranslator(), folder, user); }

} // namespace Platform::Bundle
