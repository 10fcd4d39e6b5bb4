#pragma once

#include <QDateTime>
#include <QHash>
#include <QStringList>

#include <optional>
#include <vector>

namespace Platform
{

/// What a desktop file tells of an application.
struct DesktopEntry {
    QString path;
    QString identifier;    ///< the file's name, such as "org.gnome.TextEditor"
    QString name;          ///< in English
    QString localizedName; ///< in the user's language
    QString windowClass;   ///< what its windows say, where that is not the identifier
    QString program;       ///< empty when that alone would not start the application
    QString icon;          ///< a name in the icon theme, or a path
    QString command;       ///< with its places for files and addresses
    QStringList mimeTypes; ///< what it can open
    bool needsTerminal;
};

/// Whether applications count that menus don't show, such as those that only open files for others.
enum class Unlisted { Not, Too };
/// Nothing for files that describe no application.
std::optional<DesktopEntry> readDesktopEntry(const QString &path, Unlisted unlisted = Unlisted::Not);
/// The keys and values under "[group]" in a file of the desktop's form.
QHash<QString, QString> readDesktopGroup(const QString &path, const QString &group);
/// A desktop file, or a program.
bool isApplicationFile(const QString &path);

/// The applications that the desktop knows.
class DesktopEntries
{
public:
    explicit DesktopEntries(const QStringList &folders) : folders_(folders) {}

    /// In the order of the folders. Good until the next call.
    const std::vector<DesktopEntry> &all();
    /// The entry that a running program belongs to, or null. Good until the next call.
    const DesktopEntry *entryFor(const QString &executable, const QString &windowClass);

private:
    void readAgainWhenChanged();

    QStringList folders_;
    QList<QDateTime> readVersions_; ///< when each folder had last been changed
    std::vector<DesktopEntry> entries_;
    QHash<QString, size_t> byWindowClass_;
    QHash<QString, size_t> byProgram_;
};

} // namespace Platform
