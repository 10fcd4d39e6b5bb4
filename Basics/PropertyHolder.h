#pragma once

#include "Basics/Settings.h"
#include "Platform/Object.h"

#include <span>

/// A class whose objects have settings.
struct HolderClass : Platform::Class {
    HolderClass(const char *name, const HolderClass *base,
                std::shared_ptr<Platform::Object> (*make)() = nullptr, std::span<const Setting> settings = {},
                const Platform::NotificationName *changed = nullptr);

    const HolderClass *parent;
    std::span<const Setting> settings;
    /// Posted after every change through `setProperty`.
    const Platform::NotificationName *changed;
};

/// Base of every object whose settings inspectors show and undo brings back. A class states its settings
/// once, as a table of rows, and everything that is done with them is done here. A user's edit, which undo
/// can take back, reads `delay->doChange("Interval", 0.5)`.
class PropertyHolder : public Platform::Object
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    /// What all the objects have in common: the keys whose values they share.
    static QVariantMap
    commonPropertiesOfObjects(const std::vector<std::shared_ptr<Platform::Object>> &objects);

    /// Takes one setting. Answers whether that changed something.
    virtual bool setProperty(const QVariant &value, const QString &key);
    /// Takes several, in the order of the tables, base classes first.
    virtual bool setProperties(const QVariantMap &properties);
    virtual void addPropertiesToDictionary(QVariantMap &properties) const;
    /// Removes the keys whose values differ from this object's. Answers whether there were any.
    virtual bool commonPropertiesWithDictionary(QVariantMap &properties) const;

    /// Takes the settings as one undoable change. Answers whether that changed something.
    virtual bool restoreProperties(const QVariantMap &properties);
    /// A user's edit of one setting.
    virtual bool doChange(const QString &property, const QVariant &value);

    /// Reads what a document holds of the object. False, after a line in the log, when it can't be made of
    /// it. Newer releases may store more than this one knows: that is written back as it was read.
    virtual bool initWithDictionary(const QVariantMap &dictionary);
    virtual QVariantMap dictRepresentation() const;

protected:
    /// A setting has changed, with all that it touches.
    virtual void settingChanged(const Setting &) {}
    const Setting *settingForProperty(const QString &property) const;
    /// Whether the key of a document is one of the class's own. Those that it reads beside its table it has
    /// to name here.
    virtual bool readsKey(const QString &key) const;

private:
    bool logUnknown(const QString &property) const;

    QVariantMap unknown_; ///< what the document holds of it under other keys
};

/// Calls the function with every setting of the class and its bases, base classes first, until it answers
/// false.
template <class Function>
bool forEachSetting(const HolderClass *holderClass, const Function &function)
{
    if (!holderClass)
        return true;
    if (!forEachSetting(holderClass->parent, function))
        return false;
    for (const Setting &setting : holderClass->settings)
        if (!function(setting))
            return false;
    return true;
}
