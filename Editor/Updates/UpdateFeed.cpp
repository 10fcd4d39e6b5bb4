#include "Editor/Updates/UpdateFeed.h"

#include "Basics/CorvaneResources.h"

#include <QXmlStreamReader>

using namespace UpdateFeed;

namespace
{

/// The tools that write such feeds each have a prefix of their own for it.
bool namesVersion(QStringView name) { return name == u"version" || name.endsWith(u":version"); }

Item readItem(QXmlStreamReader &xml)
{
    Item item;
    while (xml.readNextStartElement()) {
        const QString name = xml.qualifiedName().toString();
        if (name == "enclosure") {
            for (const QXmlStreamAttribute &attribute : xml.attributes()) {
                if (attribute.qualifiedName() == u"url")
                    item.address = attribute.value().trimmed().toString();
                else if (namesVersion(attribute.qualifiedName()))
                    item.version = attribute.value().trimmed().toString();
            }
        }
        const QString text = xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
        if (namesVersion(name))
            item.version = text;
        item.properties.insert(name, text);
    }
    if (item.address.isEmpty())
        item.address = item.properties.value("link");
    return item;
}

bool fits(const Item &item, const VXVersionNumber &running)
{
    const auto allows = [&](const QString &key, const VXVersionNumber &version) {
        return !item.properties.contains(key) || VXVersionNumber(item.properties[key]) <= version;
    };
    const QString architecture = CorvaneResources::osArchitecture();
    return item.properties.value("vx:arch", architecture).contains(architecture) &&
           allows("vx:minversion", running) &&
           allows("vx:minsystemversion", VXVersionNumber::versionNumberWithSystemVersion());
}

} // namespace

std::optional<std::vector<Item>> UpdateFeed::itemsIn(const QByteArray &data)
{
    QXmlStreamReader xml(data);
    xml.setNamespaceProcessing(false);
    if (!xml.readNextStartElement() || xml.qualifiedName() != u"rss")
        return {};
    std::vector<Item> items;
    while (!xml.atEnd())
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.qualifiedName() == u"item")
            items.push_back(readItem(xml));
    return xml.hasError() ? std::nullopt : std::optional(items);
}

std::optional<Item> UpdateFeed::bestValidUpdate(const std::vector<Item> &items,
                                                const VXVersionNumber &running)
{
    std::optional<Item> best;
    for (const Item &item : items)
        if (!item.version.isEmpty() && fits(item, running) &&
            (!best || VXVersionNumber(item.version) > VXVersionNumber(best->version)))
            best = item;
    return best;
}
