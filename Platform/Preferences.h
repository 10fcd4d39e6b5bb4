#pragma once

#include <QVariant>

#include <memory>

namespace Platform
{

/// One domain of the preference store: a property list of settings that several programs may share. It is a
/// file in the folder of settings, of the user or of the machine. Until there is one, the file is read that
/// an earlier release left in "Library/Preferences".
class PreferenceDomain
{
public:
    enum Scope { User, Machine };

    explicit PreferenceDomain(const QString &name, Scope scope = User);
    ~PreferenceDomain();
    PreferenceDomain(PreferenceDomain &&) noexcept;
    PreferenceDomain &operator=(PreferenceDomain &&) noexcept;

    QString path() const;

    /// As of the last `synchronize`, with the changes since. An absent key gives an invalid value.
    QVariant value(const QString &key) const;
    const QVariantMap &values() const;
    /// An invalid value removes the key.
    void setValue(const QString &key, const QVariant &value);

    /// Writes the changed keys into what the store holds now, and reads the others from it. Answers whether
    /// the store took the changes; when it did not, they are still there for the next time. A damaged file
    /// is moved aside before anything is written in its place.
    bool synchronize();
    /// Why the last `synchronize` failed, with the path.
    QString problem() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

/// The switches of one program run: pairs on the command line such as "-UseStderr YES" come before what the
/// program's own domain holds.
namespace UserDefaults
{
/// Called once at the start, before anything asks.
void start(const QString &domain, const QStringList &arguments);
QVariant value(const QString &key);
bool isOn(const QString &key);
/// Also for later runs. An invalid value removes the key.
void setValue(const QString &key, const QVariant &value);
} // namespace UserDefaults

} // namespace Platform
