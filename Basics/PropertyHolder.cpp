#include "Basics/PropertyHolder.h"

#include "Basics/CorvaneUndoManager.h"
#include "Basics/ProgramRole.h"
#include "Platform/Log.h"

#include <cmath>

using namespace Platform;

HolderClass::HolderClass(const char *className, const HolderClass *baseClass,
                         std::shared_ptr<Object> (*maker)(), std::span<const Setting> rows,
                         const NotificationName *changeNotification)
    : Class{className, baseClass ? baseClass : &Object::classObject, maker},
      parent(baseClass),
      settings(rows),
      changed(changeNotification)
{
    Registration registration(*this);
}

const HolderClass PropertyHolder::classObject{"PropertyHolder", nullptr};

QVariantMap PropertyHolder::commonPropertiesOfObjects(const std::vector<std::shared_ptr<Object>> &objects)
{
    QVariantMap properties;
    if (objects.empty() || !objects.front()) {
        logNil("firstObject");
        return properties;
    }
    const auto first = as<PropertyHolder>(objects.front());
    if (!first) {
        logNotA("firstObject", "PropertyHolder");
        return properties;
    }
    first->addPropertiesToDictionary(properties);
    for (const auto &object : objects) {
        if (const auto holder = as<PropertyHolder>(object))
            holder->commonPropertiesWithDictionary(properties);
        else
            logNotA("object", "PropertyHolder");
    }
    return properties;
}

const Setting *PropertyHolder::settingForProperty(const QString &property) const
{
    for (const HolderClass *holderClass = &classOf(); holderClass; holderClass = holderClass->parent)
        for (const Setting &setting : holderClass->settings)
            if (setting.property == property)
                return &setting;
    return nullptr;
}

bool PropertyHolder::logUnknown(const QString &property) const
{
    logLine(formatted("%s has no property \"%@\"", classOf().name, property));
    return false;
}

bool PropertyHolder::setProperty(const QVariant &value, const QString &key)
{
    if (!value.isValid() || key.isEmpty())
        return false;
    const Setting *setting = settingForProperty(key);
    if (!setting)
        return logUnknown(key);
    const QVariant admitted = setting->admitted(value);
    if (!admitted.isValid() || !setting->field.change(*this, admitted, setting->within))
        return false;
    settingChanged(*setting);
    if (setting->posts)
        post(*setting->posts, this);
    const auto postAll = [this](const auto &self, const HolderClass *holderClass) -> void {
        if (!holderClass)
            return;
        self(self, holderClass->parent);
        if (holderClass->changed)
            post(*holderClass->changed, this);
    };
    postAll(postAll, &classOf());
    return true;
}

bool PropertyHolder::setProperties(const QVariantMap &properties)
{
    bool changed = false;
    forEachSetting(&classOf(), [&](const Setting &setting) {
        if (const auto found = properties.find(setting.property);
            found != properties.end() && !setting.property.isEmpty())
            changed |= setProperty(*found, found.key());
        return true;
    });
    return changed;
}

void PropertyHolder::addPropertiesToDictionary(QVariantMap &properties) const
{
    forEachSetting(&classOf(), [&](const Setting &setting) {
        if (!setting.property.isEmpty())
            properties.insert(setting.property, setting.field.value(*this));
        return true;
    });
}

bool PropertyHolder::commonPropertiesWithDictionary(QVariantMap &properties) const
{
    bool removed = false;
    forEachSetting(&classOf(), [&](const Setting &setting) {
        const auto found = properties.find(setting.property);
        if (found == properties.end())
            return true;
        const QVariant own = setting.field.value(*this);
        const bool differs = setting.within > 0
                                 ? std::abs(own.toDouble() - found->toDouble()) > setting.within
                                 : !areEqual(own, *found);
        if (differs) {
            properties.erase(found);
            removed = true;
        }
        return true;
    });
    return removed;
}

bool PropertyHolder::restoreProperties(const QVariantMap &properties)
{
    QVariantMap snapshot;
    addPropertiesToDictionary(snapshot);
    for (auto each = properties.begin(); each != properties.end(); ++each)
        if (!settingForProperty(each.key()) && !snapshot.contains(each.key()))
            logUnknown(each.key());
    // What is a step of its own may have been changed since by others than the user, as blocks switch pages.
    snapshot.removeIf([&](const auto &each) {
        const Setting *setting = settingForProperty(each.key());
        return setting && setting->ownStep && !properties.contains(each.key());
    });
    bool changed = false;
    CorvaneUndoManager::carryOut([&] { changed = setProperties(properties); });
    if (!changed)
        return false;
    if (programRole() == ProgramRole::Editor)
        CorvaneUndoManager::currentUndoManager()->registerUndo(
            shared_from_this(), "restoreProperties", [this, snapshot] { restoreProperties(snapshot); });
    return true;
}

bool PropertyHolder::doChange(const QString &property, const QVariant &value)
{
    std::optional<StandsAlone> step;
    if (const Setting *setting = settingForProperty(property); setting && setting->ownStep)
        step.emplace();
    return restoreProperties({{property, value}});
}

bool PropertyHolder::readsKey(const QString &key) const
{
    return !forEachSetting(&classOf(), [&](const Setting &setting) { return setting.key != key; });
}

bool PropertyHolder::initWithDictionary(const QVariantMap &dictionary)
{
    qsizetype knownKeys = 0;
    const bool isSound = forEachSetting(&classOf(), [&](const Setting &setting) {
        if (setting.key.isEmpty())
            return true;
        const auto found = dictionary.find(setting.key);
        if (found == dictionary.end())
            return !setting.required || logNil(qPrintable(setting.key));
        ++knownKeys;
        QVariant value = setting.reading ? readValue(*found, *setting.reading) : *found;
        if (value.isValid())
            value = setting.admitted(value);
        if (!value.isValid())
            return setting.lenient;
        setting.field.change(*this, value, 0);
        return true;
    });
    unknown_.clear();
    if (isSound && knownKeys < dictionary.size())
        for (auto each = dictionary.begin(); each != dictionary.end(); ++each)
            if (!readsKey(each.key()))
                unknown_.insert(unknown_.cend(), each.key(), *each);
    return isSound;
}

QVariantMap PropertyHolder::dictRepresentation() const
{
    QVariantMap dictionary = unknown_;
    forEachSetting(&classOf(), [&](const Setting &setting) {
        if (setting.key.isEmpty() || !setting.written)
            return true;
        const QVariant value = setting.field.value(*this);
        if (value.isValid() && !(setting.sparse && value == QVariant(value.metaType())))
            dictionary.insert(setting.key, value);
        return true;
    });
    return dictionary;
}
