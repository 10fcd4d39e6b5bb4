#include "Platform/PropertyLists/PropertyListStructure.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QXmlStreamReader>

namespace Platform
{

namespace
{

/// The value whose opening tag was the last that was read.
QVariant xmlValue(QXmlStreamReader &xml, int depth = 1)
{
    if (depth > deepestPropertyList)
        xml.raiseError();
    const QString kind = xml.name().toString();
    if (kind == "dict") {
        QVariantMap members;
        while (xml.readNextStartElement()) {
            const bool isKey = xml.name() == u"key";
            const QString key = xml.readElementText();
            if (!isKey || !xml.readNextStartElement())
                xml.raiseError();
            members.insert(key, xmlValue(xml, depth + 1));
        }
        return members;
    }
    if (kind == "array") {
        QVariantList members;
        while (xml.readNextStartElement())
            members.append(xmlValue(xml, depth + 1));
        return members;
    }
    const QString text = xml.readElementText();
    if (kind == "string")
        return text;
    if (kind == "integer") {
        const int base = text.contains(u'x', Qt::CaseInsensitive) ? 16 : 10;
        const quint64 number = std::strtoull(text.toLatin1(), nullptr, base);
        return qint64(number) < 0 && !text.contains(u'-') ? QVariant(number) : QVariant(qint64(number));
    }
    if (kind == "real")
        return text.toLower().replace("infinity", "inf").toDouble();
    if (kind == "data")
        return QByteArray::fromBase64(text.toLatin1());
    if (kind == "date")
        return QDateTime::fromString(text.trimmed(), Qt::ISODate);
    if (kind != "true" && kind != "false")
        xml.raiseError();
    return kind == "true";
}

/// At the end of a damaged text every sign counts as taken, so that all loops come to their end.
bool take(QStringView &rest, QChar sign)
{
    rest = rest.trimmed();
    const bool isTaken = rest.isEmpty() || rest[0] == sign;
    rest = rest.mid(isTaken);
    return isTaken;
}

/// A quotation or a word.
QString oldText(QStringView &rest)
{
    QString text;
    const bool isQuoted = take(rest, u'"');
    const QStringView ends = isQuoted ? u"\"" : u" \t\r\n\"'/{}()<>=;,";
    while (!rest.isEmpty() && !ends.contains(rest[0])) {
        const bool isEscaped = rest[0] == u'\\';
        const QChar sign = rest[isEscaped];
        rest = rest.mid(1 + isEscaped);
        if (!isEscaped || !QStringView(u"nrtU").contains(sign)) {
            text += sign;
        } else if (sign == u'U') {
            text += QChar(rest.left(4).toUShort(nullptr, 16));
            rest = rest.mid(4);
        } else {
            text += sign == u'n' ? u'\n' : sign == u'r' ? u'\r' : u'\t';
        }
    }
    if ((isQuoted ? !take(rest, u'"') : text.isEmpty()) || text.contains(QChar(u'\0')))
        rest = {};
    return text;
}

/// Before there was XML, lists were written like `{ Title = "A Page"; Pages = ( a, b ); Data = <00ff>; }`.
/// Nothing is left of a text that is damaged.
QVariant oldValue(QStringView &rest, int depth = 1)
{
    if (depth > deepestPropertyList)
        rest = {};
    if (take(rest, u'{')) {
        QVariantMap members;
        for (; !take(rest, u'}'); take(rest, u';')) {
            const QString key = oldText(rest);
            take(rest, u'=');
            members.insert(key, oldValue(rest, depth + 1));
        }
        return members;
    }
    if (take(rest, u'(')) {
        QVariantList members;
        for (; !take(rest, u')'); take(rest, u','))
            members.append(oldValue(rest, depth + 1));
        return members;
    }
    if (!take(rest, u'<'))
        return oldText(rest);
    QString digits;
    while (!take(rest, u'>'))
        digits += oldText(rest);
    return QByteArray::fromHex(digits.toLatin1());
}

} // namespace

std::optional<QVariant> textPropertyList(const QByteArray &data, const char *&problem)
{
    problem = "it is damaged or nested too deeply";
    const auto encoding = QStringConverter::encodingForData(data, u'<').value_or(QStringConverter::Utf8);
    QString text = QString(QStringDecoder(encoding)(data)).trimmed();
    if (text.startsWith(u'{') || text.startsWith(u'(')) {
        QStringView rest(text.constData(), text.size() + 1); // with the null character behind it
        const QVariant value = oldValue(rest);
        return rest.isEmpty() ? std::nullopt : std::optional(value);
    }
    // Other programs leave characters in texts that no XML may hold. And a grammar that lies elsewhere would
    // let unknown entities pass.
    static const QRegularExpression disturbing(
        R"(^(<\?[^>]*>)?\s*(<!DOCTYPE[^>\[]*>)?|[^\t\n\r -\x{FFFD}\x{10000}-\x{10FFFF}])");
    QXmlStreamReader xml(text.remove(disturbing));
    xml.setEntityExpansionLimit(0); // a short text could stand for one that fills the memory
    if (xml.readNextStartElement() && xml.name() == u"plist")
        xml.readNextStartElement();
    const QVariant value = xmlValue(xml);
    return xml.hasError() ? std::nullopt : std::optional(value);
}

} // namespace Platform
