#include "Platform/PropertyLists/PropertyList.h"

#include "Platform/PropertyLists/PropertyListStructure.h"

#include <QFile>

#include <filesystem>
#include <mutex>

namespace Platform
{

namespace
{

/// Unlike Qt it tells what is absent from what is in a folder that may not be read.
std::filesystem::file_type typeOf(const QString &path, std::error_code &error)
{
    return std::filesystem::status(QFile::encodeName(path).toStdString(), error).type();
}

PropertyListFile contentOf(const QString &path)
{
    std::error_code error;
    const std::filesystem::file_type type = typeOf(path, error);
    if (type == std::filesystem::file_type::not_found)
        return {};
    if (type != std::filesystem::file_type::regular)
        return {PropertyListFile::Unreadable,
                {},
                error ? QString::fromStdString(error.message()) : "it is no file"};

    QFile file(path);
    const QByteArray data = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    if (file.error() != QFile::NoError)
        return {PropertyListFile::Unreadable, {}, file.errorString()};
    PropertyListFile result;
    const std::optional<QVariant> value = propertyListFromData(data, &result.problem);
    result.state = value ? PropertyListFile::Good : PropertyListFile::Damaged;
    result.value = value.value_or(QVariant());
    return result;
}

std::mutex unreadMutex;
QMap<QString, QString> unread;

} // namespace

std::optional<QVariant> propertyListFromData(const QByteArray &data, QString *problem)
{
    const char *found = "it is too large";
    std::optional<QVariant> value;
    if (data.size() <= largestPropertyList)
        value = data.startsWith("bplist") ? binaryPropertyList(data, found) : textPropertyList(data, found);
    if (!value && problem)
        *problem = found;
    return value;
}

PropertyListFile readPropertyListFile(const QString &path)
{
    PropertyListFile file = contentOf(path);
    const std::lock_guard lock(unreadMutex);
    if (file.state == PropertyListFile::Unreadable)
        unread.insert(path, file.problem);
    else
        unread.remove(path);
    return file;
}

QMap<QString, QString> unreadFiles()
{
    const std::lock_guard lock(unreadMutex);
    std::error_code error;
    unread.removeIf(
        [&](const auto &file) { return typeOf(file.key(), error) == std::filesystem::file_type::not_found; });
    return unread;
}

bool writePropertyListFile(const QString &path, const QVariant &value, QString *problem, FileRights rights)
{
    const std::optional<QByteArray> data = dataFromPropertyList(value, problem);
    if (!data)
        return false;
    const QString unreadable = unreadFiles().value(path);
    const QString failure = unreadable.isEmpty() ? replaceFile(path, *data, rights) : unreadable;
    if (problem && !failure.isEmpty())
        *problem = failure;
    return failure.isEmpty();
}

std::optional<QString> moveFileAside(const QString &path)
{
    for (int number = 1;; ++number) {
        const QString free = path + ".damaged" + (number > 1 ? QString::number(number) : "");
        if (QFile::rename(path, free))
            return free;
        if (!QFile::exists(free))
            return {};
    }
}

} // namespace Platform
