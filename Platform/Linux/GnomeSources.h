#pragma once

#include <QHash>
#include <QStringList>

#include <optional>

namespace Platform
{

/// GNOME's input sources in the order of their last use, as its shell keeps them. The shell writes that order
/// down only when the user changes to another source.
class GnomeSources
{
public:
    /// Each is a kind and a name, such as "xkb" and "de+nodeadkeys".
    using List = QList<QStringList>;

    /// Takes the settings "sources" and "mru-sources" as they stand.
    void read(const List &sources, const List &written);
    const List &all() const { return sources_; }
    /// Takes the layouts that input methods ask for, by their names.
    void setLayoutsOfMethods(const QHash<QString, QString> &layouts) { layoutsOfMethods_ = layouts; }

    /// The name of the layout that is on. An input method that asks for none keeps the one that was on before
    /// it.
    QString layout() const;
    /// The place of that layout in GNOME's map of keys. Nothing while there are input methods, since only
    /// some of them have a place there.
    std::optional<int> place() const;

private:
    std::optional<List> written_;
    List sources_;
    List used_;
    QHash<QString, QString> layoutsOfMethods_;
};

} // namespace Platform
