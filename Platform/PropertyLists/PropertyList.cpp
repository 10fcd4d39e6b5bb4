#include "Platform/PropertyLists/PropertyList.h"

#include "Platform/Clock.h"
#include "Platform/PropertyLists/PropertyListStructure.h"

#include <QFile>
#include <QStringDecoder>
#include <QtEndian>

#include <plist/plist.h>

#include <filesystem>
#include <mutex>

#include <locale.h>

namespace Platform
{

namespace
{

/// libplist reads the reals of XML as the user's locale writes them.
class PlainNumbers
{
public:
    PlainNumbers()
    {
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        former_ = uselocale(plain);
    }
    ~PlainNumbers() { uselocale(former_); }
    PlainNumbers(const PlainNumbers &) = delete;
    PlainNumbers &operator=(const PlainNumbers &) = delete;

private:
    locale_t former_;
};

/// Makes values of libplist's nodes.
class Conversion
{
public:
    QVariant valueOf(plist_t node)
    {
        switch (plist_get_node_type(node)) {
        case PLIST_BOOLEAN: {
            uint8_t value = 0;
            plist_get_bool_val(node, &value);
            return value != 0;
        }
        case PLIST_UINT:
            return integerOf(node);
        case PLIST_REAL: {
            double value = 0;
            plist_get_real_val(node, &value);
            return value;
        }
        case PLIST_DATE:
            return dateTimeOf(qFromBigEndian<double>(binaryFormOf(node).constData() + 1));
        case PLIST_STRING: {
            uint64_t size = 0;
            const char *text = plist_get_string_ptr(node, &size);
            return QString::fromUtf8(text, size);
        }
        case PLIST_DATA: {
            uint64_t size = 0;
            const char *data = plist_get_data_ptr(node, &size);
            return QByteArray(data, size);
        }
        case PLIST_ARRAY:
            return arrayOf(node);
        case PLIST_DICT:
            return dictionaryOf(node);
        default:
            return {};
        }
    }

private:
    /// The object as it stands in a file. It is exact where libplist's own answers are not: they leave open
    /// whether a large integer is negative, and lose dates before 2001 and after 2068.
    static QByteArray binaryFormOf(plist_t node)
    {
        char *data = nullptr;
        uint32_t size = 0;
        plist_to_bin(node, &data, &size);
        const QByteArray object(data + strlen("bplist00"), 17);
        free(data);
        return object;
    }

    static QVariant integerOf(plist_t node)
    {
        uint64_t value = 0;
        plist_get_uint_val(node, &value);
        const bool isUnsigned = qint64(value) < 0 && binaryFormOf(node).startsWith('\x14');
        return isUnsigned ? QVariant(quint64(value)) : QVariant(qint64(value));
    }

    QVariantList arrayOf(plist_t node)
    {
        QVariantList members;
        members.reserve(plist_array_get_size(node));
        plist_array_iter iterator = nullptr;
        plist_array_new_iter(node, &iterator);
        plist_t member = nullptr;
        for (plist_array_next_item(node, iterator, &member); member;
             plist_array_next_item(node, iterator, &member))
            members.append(valueOf(member));
        free(iterator);
        return members;
    }

    QVariantMap dictionaryOf(plist_t node)
    {
        QVariantMap members;
        plist_dict_iter iterator = nullptr;
        plist_dict_new_iter(node, &iterator);
        char *key = nullptr;
        plist_t member = nullptr;
        for (plist_dict_next_item(node, iterator, &key, &member); member;
             plist_dict_next_item(node, iterator, &key, &member)) {
            members.insert(members.cend(), QString::fromUtf8(key), valueOf(member));
            free(key);
        }
        free(iterator);
        return members;
    }
};

/// libplist reads no other encoding, and no mark before it.
QByteArray inPlainUtf8(const QByteArray &text)
{
    const auto encoding = QStringConverter::encodingForData(text, u'<');
    return encoding ? QString(QStringDecoder(*encoding)(text)).toUtf8() : text;
}

/// Before there was XML, lists were written like `( { Title = Page; } )`. Newer releases of libplist read
/// that.
bool readOldText([[maybe_unused]] QByteArrayView text, [[maybe_unused]] plist_t &list)
{
#ifdef LIBPLIST_READS_OLD_TEXT
    const QByteArrayView content = text.trimmed();
    if (!content.startsWith('(') && !content.startsWith('{')) // any other word would be a list of its own
        return false;
    plist_from_openstep(content.data(), content.size(), &list);
    return true;
#else
    return false;
#endif
}

std::optional<QVariant> textPropertyList(const QByteArray &text, const char *&problem)
{
    const PlainNumbers plainNumbers;
    plist_t list = nullptr;
    if (!readOldText(text, list)) {
        problem = problemInXml(text);
        if (problem)
            return {};
        plist_from_xml(text.constData(), text.size(), &list);
    }
    if (!list) {
        problem = "it is damaged";
        return {};
    }
    const QVariant value = Conversion().valueOf(list);
    plist_free(list);
    return value;
}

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
        value = data.startsWith("bplist") ? binaryPropertyList(data, found)
                                          : textPropertyList(inPlainUtf8(data), found);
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
