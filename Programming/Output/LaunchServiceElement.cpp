#include "Programming/Output/LaunchServiceElement.h"

#include "Applications/ApplicationFiles.h"
#include "Basics/TextAdditions.h"
#include "Platform/Launcher.h"
#include "Platform/Machine.h"

#include <QDir>
#include <QRegularExpression>

using namespace Platform;

const NotificationName LaunchServiceElementChangedNotification{"LaunchServiceElementChangedNotification"};
const NotificationName FinderElementChanged{"FinderElementChanged"};

namespace
{

QString textOfURL(const QVariant &url)
{
    return url.typeId() == QMetaType::QUrl ? url.toUrl().toString(QUrl::FullyEncoded)
           : isString(url)                 ? url.toString()
                                           : QString();
}

QString urlOfPath(const QString &path)
{
    return path.isEmpty() ? QString() : textOfURL(QUrl::fromLocalFile(path));
}

/// A path that does not begin at the root begins in the home folder.
QString fullPath(const QString &path)
{
    if (path.isEmpty() || path.startsWith('/'))
        return path;
    return Folders::home() + (path == "~" || path.startsWith("~/") ? path.sliced(1) : '/' + path);
}

bool liesIn(const QString &path, const QString &folder)
{
    return (path + '/').startsWith(folder + '/', Qt::CaseInsensitive);
}

/// A typed address may hold a percent sign that begins no escape.
QString readable(const QString &address)
{
    static const QRegularExpression loneSign("%(?![0-9A-Fa-f]{2})");
    return address.contains(loneSign) ? address : QUrl::fromPercentEncoding(address.toUtf8());
}

bool change(QString &text, const QString &to) { return std::exchange(text, to) != to; }

} // namespace

const Setting LaunchServiceElement::settings[] = {
    {.property = resourceURLKey,
     .field = {&LaunchServiceElement::resourceProperty, &LaunchServiceElement::changeResourceTo},
     .touches = Face | Effect},
    {.key = "ApplicationPath", .field = &LaunchServiceElement::application_, .sparse = true},
    {.key = applicationURLKey,
     .property = {},
     .field = {&LaunchServiceElement::storedApplication, &LaunchServiceElement::changeApplicationTo},
     .reading = Reading::String,
     .sparse = true},
    {.property = applicationURLKey,
     .field = {&LaunchServiceElement::applicationProperty, &LaunchServiceElement::changeApplicationTo},
     .ownStep = true},
};

const ElementClass LaunchServiceElement::classObject{"LaunchServiceElement",
                                                     ActionElement::classObject,
                                                     nullptr,
                                                     {.colors = BlockColors::Output,
                                                      .inputs = {binaryPoint},
                                                      .outputs = {binaryPoint},
                                                      .settings = settings,
                                                      .changed = &LaunchServiceElementChangedNotification}};

void LaunchServiceElement::performAction()
{
    if (output().value() && !resource_.isEmpty())
        files_.add(
            [resource = normalizedResourceURL(), application = application_,
             &launcher = Machine::current().launcher()] { return launcher.opening(resource, application); });
}

void LaunchServiceElement::settingChanged(const Setting &setting)
{
    ActionElement::settingChanged(setting);
    if (setting.touches & Effect)
        files_ = {}; // they were for another item
}

QVariant LaunchServiceElement::resourceProperty() const
{
    return resource_.isEmpty() ? nullMarker() : resource_;
}

bool LaunchServiceElement::changeResourceTo(const QVariant &url) { return change(resource_, textOfURL(url)); }

QVariant LaunchServiceElement::storedApplication() const { return urlOfPath(application_); }

QVariant LaunchServiceElement::applicationProperty() const
{
    return application_.isEmpty() ? nullMarker() : storedApplication();
}

bool LaunchServiceElement::changeApplicationTo(const QVariant &url)
{
    return change(application_, QUrl(textOfURL(url)).toLocalFile());
}

QString LaunchServiceElement::applicationLine() const
{
    return localized("Application: %@", application_.isEmpty() ? localized("System Default")
                                                               : shownApplicationName(application_));
}

// Addresses

const Setting URLElement::settings[] = {
    {.key = resourceURLKey, .property = {}, .field = &URLElement::resource_, .sparse = true},
};

const ElementClass URLElement::classObject{
    "URLElement",
    LaunchServiceElement::classObject,
    makeElement<URLElement>,
    {.type = "URLElement", .name = "URL", .icon = "ElementIcon/URL", .settings = settings}};

QVariantMap URLElement::defaultDictionaryWithURL(const QUrl &url)
{
    if (!url.isValid())
        return {};
    QVariantMap dictionary = defaultDictionary(classObject);
    dictionary.insert(resourceURLKey, textOfURL(url));
    return dictionary;
}

QUrl URLElement::normalizedResourceURL() const
{
    // What stands before the number of a port is a host.
    static const QRegularExpression scheme("^(?:tel:|sms:|[A-Za-z][A-Za-z0-9+.-]*:(?![0-9]{1,5}(/|$)))");
    static const QRegularExpression inHome("^file:/*(~(/.*)?)$", QRegularExpression::CaseInsensitiveOption);
    const QString address = resource_.trimmed();
    if (const QRegularExpressionMatch match = inHome.match(address); match.hasMatch())
        return QUrl::fromLocalFile(fullPath(QUrl::fromPercentEncoding(match.captured(1).toUtf8())));
    return QUrl(address.isEmpty() || address.contains(scheme) ? address : "http://" + address);
}

void URLElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue = resource_.isEmpty() ? elementUserVisibleType() : readable(resource_);
}

QStringList URLElement::settingsLines() const
{
    return LaunchServiceElement::settingsLines()
           << localized("URL: %@", readable(resource_)) << applicationLine();
}

// Files

const Setting FinderElement::settings[] = {
    {.key = resourceURLKey, .property = {}, .field = &FinderElement::takeResource, .written = false},
    {.key = "Path",
     .property = {},
     .field = {&FinderElement::storedPath, &FinderElement::changePathTo},
     .reading = Reading::String},
    {.property = "Path",
     .field = {&FinderElement::pathProperty, &FinderElement::changePathTo},
     .touches = Face | Effect,
     .ownStep = true},
    {.key = "RelativePath", .property = {}, .field = &FinderElement::isRelative_},
    {.property = "RelativePath",
     .field = {&FinderElement::relativeProperty, &FinderElement::changeRelativeTo}},
    {.property = "CanBeRelative", .field = {&FinderElement::canBeRelative}},
};

const ElementClass FinderElement::classObject{"FinderElement",
                                              LaunchServiceElement::classObject,
                                              makeElement<FinderElement>,
                                              {.type = "Finder",
                                               .name = "File or Folder",
                                               .icon = "ElementIcon/Finder",
                                               .settings = settings,
                                               .changed = &FinderElementChanged}};

QVariantMap FinderElement::defaultDictionaryWithPath(const QString &path)
{
    if (path.isEmpty())
        return {};
    QVariantMap dictionary = defaultDictionary(classObject);
    dictionary.insert("Path", path);
    return dictionary;
}

QVariant FinderElement::storedPath() const
{
    return isRelative_ ? vx_stringByAbbreviatingWithTildeInPath(path()) : path();
}

bool FinderElement::changePathTo(const QVariant &newPath)
{
    const QString full = fullPath(newPath.toString());
    return full != path() && change(resource_, urlOfPath(full));
}

bool FinderElement::takeResource(const QVariant &url) { return change(resource_, textOfURL(url)); }

QVariant FinderElement::canBeRelative() const
{
    return liesIn(path(), Folders::home()) || liesIn(path().section('/', 0, -2), Folders::users());
}

bool FinderElement::changeRelativeTo(const QVariant &value)
{
    const bool isRelative = boolValue(value).value_or(false);
    if (isRelative == relativeProperty().toBool())
        return false;
    isRelative_ = isRelative;
    if (isRelative)
        normalizePath();
    return true;
}

void FinderElement::normalizePath()
{
    if (canBeRelative().toBool() && !liesIn(path(), Folders::home()))
        changePathTo(QDir::cleanPath("~/" + path().sliced(Folders::users().size() + 1).section('/', 1)));
}

QString FinderElement::itemName() const
{
    return path().endsWith(".desktop") ? shownApplicationName(path())
                                       : path().section('/', -1, -1, QString::SectionSkipEmpty);
}

void FinderElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue = path().isEmpty() ? elementUserVisibleType() : itemName();
}

QStringList FinderElement::settingsLines() const
{
    return LaunchServiceElement::settingsLines()
           << localized("Filename: %@", itemName()) << applicationLine()
           << localized("Use Relative Path: %@",
                        relativeProperty().toBool() ? localized("YES") : localized("NO"));
}
