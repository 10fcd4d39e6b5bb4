#include "Platform/Linux/IBusLayouts.h"

#include <QDir>
#include <QRegularExpression>
#include <QXmlStreamReader>

namespace Platform
{

namespace
{

/// As IBus finds them.
QStringList foldersOfDescriptions()
{
    constexpr auto variable = "IBUS_COMPONENT_PATH";
    return qEnvironmentVariableIsSet(variable) ? qEnvironmentVariable(variable).split(':', Qt::SkipEmptyParts)
                                               : QStringList("/usr/share/ibus/component");
}

void readMethod(QXmlStreamReader &xml, QHash<QString, QString> &layouts)
{
    QHash<QString, QString> texts;
    while (xml.readNextStartElement()) {
        const QString name = xml.qualifiedName().toString();
        texts[name] = xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
    }
    // Some of the older ones have names here that no keyboard's map has.
    static const QRegularExpression known(R"(^(?!default$)[\w-]+$)");
    if (const QString layout = texts["layout"], variant = texts["layout_variant"]; layout.contains(known))
        layouts[texts["name"]] = variant.contains(known) ? layout + '+' + variant : layout;
}

} // namespace

QHash<QString, QString> layoutsOfInputMethods()
{
    QHash<QString, QString> layouts;
    for (const QString &folder : foldersOfDescriptions()) {
        for (const QFileInfo &description : QDir(folder).entryInfoList({"*.xml"}, QDir::Files)) {
            QFile file(description.filePath());
            if (!description.isFile() || !file.open(QIODevice::ReadOnly))
                continue;
            QXmlStreamReader xml(&file);
            xml.setNamespaceProcessing(false);
            while (!xml.atEnd())
                if (xml.readNext() == QXmlStreamReader::StartElement && xml.qualifiedName() == u"engine")
                    readMethod(xml, layouts);
        }
    }
    return layouts;
}

} // namespace Platform
