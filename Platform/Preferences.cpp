#include "Platform/Preferences.h"

#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/PropertyLists/Values.h"

#include <QFileInfo>
#include <QLockFile>

namespace Platform
{

namespace
{

/// What the file holds. Nothing when it can't be used.
std::optional<QVariantMap> storedIn(const QString &path)
{
    const PropertyListFile file = readPropertyListFile(path);
    if (file.state == PropertyListFile::Absent)
        return QVariantMap();
    if (file.state == PropertyListFile::Good && isDictionary(file.value))
        return file.value.toMap();
    logLine(formatted("the settings in %@ can't be read: %@", path,
                      file.problem.isEmpty() ? "they are no dictionary" : file.problem));
    return {};
}

/// An invalid value removes the key.
void change(QVariantMap &values, const QString &key, const QVariant &value)
{
    if (value.isValid())
        values.insert(key, value);
    else
        values.remove(key);
}

} // namespace

struct PreferenceDomain::State {
    QString path;
    QString olderPath;
    QVariantMap values;
    QVariantMap changes; ///< not in the store yet
    QString problem;

    std::optional<QVariantMap> read() const
    {
        return QFile::exists(path) ? storedIn(path) : storedIn(olderPath).value_or(QVariantMap());
    }
    bool write();
};

PreferenceDomain::PreferenceDomain(const QString &name, Scope scope) : state_(std::make_unique<State>())
{
    const QString library = scope == User ? Folders::userLibrary() : Folders::localLibrary();
    state_->path = (scope == User ? Folders::settings() : Folders::settingsOfHost()) + '/' + name + ".plist";
    state_->olderPath = library + "/Preferences/" + name + ".plist";
}
PreferenceDomain::~PreferenceDomain() = default;
PreferenceDomain::PreferenceDomain(PreferenceDomain &&) noexcept = default;
PreferenceDomain &PreferenceDomain::operator=(PreferenceDomain &&) noexcept = default;

QString PreferenceDomain::path() const { return state_->path; }

QString PreferenceDomain::problem() const { return state_->problem; }

QVariant PreferenceDomain::value(const QString &key) const { return state_->values.value(key); }

const QVariantMap &PreferenceDomain::values() const { return state_->values; }

void PreferenceDomain::setValue(const QString &key, const QVariant &value)
{
    change(state_->values, key, value);
    state_->changes.insert(key, value);
}

bool PreferenceDomain::synchronize()
{
    if (!state_->changes.isEmpty())
        return state_->write();
    if (const std::optional<QVariantMap> stored = state_->read())
        state_->values = *stored;
    return true;
}

bool PreferenceDomain::State::write()
{
    Folders::makePrivateFolders(QFileInfo(path).path());
    QLockFile lock(path + ".lock");
    // On a full disk there is no lock to be had, and writing tells why.
    if (!lock.tryLock(10'000) && lock.error() == QLockFile::LockFailedError)
        return logFailed("QLockFile::tryLock",
                         problem = formatted("%@.lock: %@", path, qt_error_string(EWOULDBLOCK)));

    const std::optional<QVariantMap> stored = read();
    if (const QString reason = unreadFiles().value(path); !reason.isEmpty())
        return logFailed("read", problem = formatted("%@: %@", path, reason));
    if (!stored && !moveFileAside(path))
        return logFailed("moveFileAside", problem = path);
    // What was read while the file was sound is better than nothing.
    QVariantMap merged = stored.value_or(values);
    for (auto item = changes.cbegin(); item != changes.cend(); ++item)
        change(merged, item.key(), item.value());

    if (QString reason; !writePropertyListFile(path, merged, &reason))
        return logFailed("writePropertyListFile", problem = formatted("%@: %@", path, reason));
    values = merged;
    changes.clear();
    return true;
}

namespace UserDefaults
{

namespace
{
QVariantMap &values()
{
    static QVariantMap all;
    return all;
}

QString &domainName()
{
    static QString name;
    return name;
}
} // namespace

void start(const QString &domain, const QStringList &arguments)
{
    domainName() = domain;
    PreferenceDomain stored(domain);
    stored.synchronize();
    values() = stored.values();
    for (qsizetype i = 0; i + 1 < arguments.size(); ++i)
        if (arguments[i].startsWith('-') && !arguments[i + 1].startsWith('-'))
            values().insert(arguments[i].mid(1), arguments[i + 1]);
}

QVariant value(const QString &key) { return values().value(key); }

bool isOn(const QString &key) { return boolValue(value(key)).value_or(false); }

void setValue(const QString &key, const QVariant &value)
{
    change(values(), key, value);
    if (domainName().isEmpty())
        return;
    PreferenceDomain domain(domainName());
    domain.setValue(key, value);
    domain.synchronize();
}

} // namespace UserDefaults

} // namespace Platform
