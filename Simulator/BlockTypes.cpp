#include "Simulator/BlockTypes.h"

#include "Basics/CorvaneResources.h"
#include "Platform/Log.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Sources/SourceElement.h"
#include "Programming/Tree/ElementCollection.h"
#include "Simulator/ScenarioError.h"

#include <QJsonArray>
#include <QJsonDocument>

#include <map>

using namespace Platform;

namespace
{

std::map<QString, const ElementClass *> blockClasses()
{
    std::map<QString, const ElementClass *> classes;
    for (const Class *each : CorvaneResources::subclassesOfClass(&ActionElement::classObject))
        if (const auto *elementClass = static_cast<const ElementClass *>(each);
            elementClass->make && !elementClass->type.isEmpty())
            classes.try_emplace(elementClass->type, elementClass);
    return classes;
}

QString asWord(const QString &text) { return text.contains(' ') ? '"' + text + '"' : text; }

/// Those of its own: what all elements or all blocks have is left out.
std::vector<const Setting *> storedSettings(const HolderClass &holderClass)
{
    std::vector<const Setting *> settings;
    const auto isCommon = [](const Setting &setting) {
        return !forEachSetting(&ActionElement::classObject,
                               [&](const Setting &common) { return &common != &setting; });
    };
    forEachSetting(&holderClass, [&](const Setting &setting) {
        if (!setting.key.isEmpty() && setting.written && !isCommon(setting))
            settings.push_back(&setting);
        return true;
    });
    return settings;
}

QString settingText(const Setting &setting, const PropertyHolder &holder)
{
    QString text = "    " + asWord(setting.key);
    if (const QVariant value = setting.field.value(holder); value.isValid()) {
        const QByteArray list =
            QJsonDocument(QJsonArray{QJsonValue::fromVariant(value)}).toJson(QJsonDocument::Compact);
        text += '=' + QString::fromUtf8(list.sliced(1).chopped(1));
    }
    QStringList remarks;
    if (setting.required)
        remarks << "needed";
    if (setting.minimum)
        remarks << QString("at least %1").arg(setting.minimum->value, 0, 'g', 10);
    if (setting.maximum)
        remarks << QString("at most %1").arg(setting.maximum->value, 0, 'g', 10);
    return text + (remarks.isEmpty() ? "\n" : "  (" + remarks.join(", ") + ")\n");
}

std::shared_ptr<CorvaneElement> made(const QVariantMap &dictionary)
{
    if (const auto collection = ElementCollection::collectionWithDictionary(dictionary))
        return collection;
    return ActionElement::actionElementWithDictionary(dictionary);
}

/// Some classes read keys that are not in their tables. Those are written back, or change what is.
bool isRead(const QString &key, QVariantMap dictionary, const CorvaneElement &element)
{
    if (!forEachSetting(&element.classOf(), [&](const Setting &setting) { return setting.key != key; }))
        return true;
    if (key == HIDElementAttributesKey && as<SourceElement>(&element))
        return true;
    QVariantMap written = element.dictRepresentation();
    const QString nonsense = "No class knows this key";
    dictionary.insert({{"Identifier", written.value("Identifier")}, {nonsense, true}});
    dictionary.remove(key);
    const auto without = made(dictionary);
    if (!without)
        return true;
    QVariantMap writtenWithout = without->dictRepresentation();
    if (writtenWithout.remove(nonsense)) // it writes back whatever it is given
        written.remove(key);
    return written.contains(key) || written != writtenWithout;
}

} // namespace

QString blockTypesText()
{
    QString text;
    for (const auto &[type, elementClass] : blockClasses()) {
        const auto block = std::static_pointer_cast<ActionElement>(elementClass->make());
        text += QString("%1  (%2 in, %3 out)\n")
                    .arg(asWord(type))
                    .arg(block->inputRows().size())
                    .arg(block->outputRows().size());
        for (const Setting *setting : storedSettings(*elementClass))
            text += settingText(*setting, *block);
    }
    return text;
}

std::shared_ptr<CorvaneElement> checkedElement(const QVariantMap &dictionary)
{
    const QString type = dictionary.value("Type").toString();
    if (type != "Page" && type != "Group" && !blockClasses().contains(type))
        throw ScenarioError{"there is no block type " + asWord(type)};
    const LogCapture log;
    const auto element = made(dictionary);
    if (!element)
        throw ScenarioError{asWord(type) + " lacks a setting or refuses one: " + log.messages().value(0)};
    for (const QString &key : dictionary.keys()) {
        if (isRead(key, dictionary, *element))
            continue;
        QStringList known;
        for (const Setting *setting : storedSettings(element->classOf()))
            known << asWord(setting->key);
        throw ScenarioError{asWord(type) + " has no setting " + asWord(key) +
                            (known.isEmpty() ? QString() : "; it has " + known.join(", "))};
    }
    return element;
}
