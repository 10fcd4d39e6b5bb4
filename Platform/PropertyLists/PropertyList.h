#pragma once

#include "Platform/Files.h"

#include <QVariant>

#include <optional>

/// Property lists: binary and XML are read, binary is written.
namespace Platform
{

/// The value that the data holds, or nothing when it is damaged, loops, or is deeper or larger than any
/// document gets. `problem` is told why.
std::optional<QVariant> propertyListFromData(const QByteArray &data, QString *problem = nullptr);

/// The binary form, or nothing when the value holds something that no property list can hold.
std::optional<QByteArray> dataFromPropertyList(const QVariant &value, QString *problem = nullptr);

struct PropertyListFile {
    enum State {
        Absent,     ///< there is no file
        Unreadable, ///< there is one, but its content can't be had
        Damaged,    ///< it holds no property list
        Good
    };
    State state = Absent;
    QVariant value;
    QString problem;
};

PropertyListFile readPropertyListFile(const QString &path);

/// The files that were unreadable when they were last read, each with the reason. Who doesn't know what they
/// hold must neither replace nor move them.
QMap<QString, QString> unreadFiles();

/// Replaces the file as `replaceFile` does, unless it is an unread one.
bool writePropertyListFile(const QString &path, const QVariant &value, QString *problem = nullptr,
                           FileRights rights = FileRights::Private);

/// Moves a file that can't be used to a free name beside it, so that nothing overwrites it. Answers the new
/// path, or nothing when the file could not be moved.
std::optional<QString> moveFileAside(const QString &path);

} // namespace Platform
