#pragma once

#include "Basics/PropertyHolder.h"
#include "Programming/Wiring/SingleConnection.h"

#include <QHash>

class ConnectionController;
class ElementCollection;
class ElementController;
class ModifierElement;
class PageController;
class RootGroup;
class Workspace;

/// From the identifiers that elements had to those that they have now.
using IdentifierMap = QHash<quint64, quint64>;

/// The colour families of blocks. The editor has a pair of colours for each.
enum class BlockColors {
    None,
    Output,
    MIDIOutput,
    MIDIInput,
    Logic,
    Number,
    DeviceInput,
    VirtualInput,
    Property
};

/// What a class of elements says of itself. Where it states no colours, inputs or outputs, those of its base
/// hold.
struct ElementDescription {
    const char *type = ""; ///< its "Type" in documents; abstract classes have none
    KnownText name = {};   ///< for users
    const char *icon = ""; ///< the icon on its blocks and in the palette
    BlockColors colors = BlockColors::None;
    std::vector<ConnectionRow> inputs = {};
    std::vector<ConnectionRow> outputs = {};
    std::span<const Setting> settings = {};
    const Platform::NotificationName *changed = nullptr;
    /// Posted for the numbers that come in, where inspectors show them. No setting changes with them.
    const Platform::NotificationName *inputChanged = nullptr;
    QVariantMap newElement =
        {}; ///< settings of a new one from the palette, where they differ from the defaults
};

struct ElementClass : HolderClass {
    ElementClass(const char *name, const HolderClass &base, std::shared_ptr<Platform::Object> (*make)(),
                 ElementDescription description);

    QString type;
    const char *icon;
    const Platform::NotificationName *inputChanged;
    QVariantMap newElement;

    QString elementUserVisibleType() const { return localized(description_.name); }
    BlockColors colors() const;
    std::span<const ConnectionRow> inputs() const;
    std::span<const ConnectionRow> outputs() const;

private:
    /// Looked up when asked for: while classes are made, their bases may not be yet.
    template <class T>
    const T &stated(T ElementDescription::*member) const;

    ElementDescription description_;
};

/// An element's own switch and that of its containers.
enum class EnabledState {
    Unknown = 0,
    Disabled = 1,
    Inactive = 2, ///< enabled, in a container that is not active
    Active = 3
};

extern const Platform::NotificationName CorvaneElementStateChanged;
extern const Platform::NotificationName CorvaneElementEnabledStateChanged;
extern const Platform::NotificationName CorvaneElementWillBeRemoveFromParent;

/// Base of everything that users program with: blocks, pages, groups, driver configurations, virtual devices.
class CorvaneElement : public PropertyHolder
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    CorvaneElement();
    QString description() const override;

    /// A number that a user typed, rounded and kept within ±65535; nothing when it is none.
    static std::optional<qint32> elementValueFromString(const QString &text);
    static QString stringFromElementValue(qint32 value);

    quint64 identifier() const { return identifier_; }
    void setIdentifier(quint64 identifier) { identifier_ = identifier; }
    virtual void generateIdentifier(bool inFuture);
    bool pasted() const { return pasted_; }
    virtual void setPasted(bool pasted) { pasted_ = pasted; }

    EnabledState enabledState() const { return enabledState_; }
    /// Whether it runs: it is enabled, and so are all its containers.
    bool isEnabled() const { return enabledState_ == EnabledState::Active; }
    virtual void enable();
    virtual void disable();
    virtual void containerWasEnabled();
    virtual void containerWasDisabled();
    void doEnable() { doChange("Enabled", int(EnabledState::Active)); }
    void doDisable() { doChange("Enabled", int(EnabledState::Disabled)); }
    /// For blocks, as the user's own switch but outside of undo. It lasts until the programming is read
    /// again: documents hold what the user chose.
    void switchTo(bool enabled);
    bool usersChoice() const { return storedEnabled().toBool(); }

    std::shared_ptr<ElementCollection> parent() const { return parent_.lock(); }
    /// The same for a short look, without the cost of keeping it alive.
    ElementCollection *container() const { return parent_.expired() ? nullptr : container_; }
    /// Moves it into the collection, or out of its own with none. The collections call this.
    bool changeParentTo(const std::shared_ptr<ElementCollection> &newParent);
    virtual void willBeAddedToParent(ElementCollection *newParent);
    virtual void wasAddedToParent();
    bool hasAncestor(const CorvaneElement *element) const;
    /// From the root down to the parent.
    std::vector<std::shared_ptr<ElementCollection>> ancestorArray() const;

    /// Sent before and after the tree changes above or around it.
    virtual void hierarchyWillChange();
    virtual void hierarchyDidChange();
    /// Elements of the tree got other identifiers. Whoever holds the old ones replaces them.
    virtual void elementsChangedIdentifiers(const IdentifierMap &) {}
    /// Sent before it is dropped for good.
    virtual void tearDown() { observations_.clear(); }

    /// The services in charge of it. Outside a tree there may be none.
    virtual ElementController *currentElementController() const;
    virtual PageController *currentPageController() const;
    virtual ConnectionController *connectionController() const;
    virtual Workspace *currentWorkspace() const;
    virtual std::shared_ptr<RootGroup> rootGroup() const;
    /// The Modifier blocks that it could require.
    virtual std::vector<std::shared_ptr<ModifierElement>> availableModifiers() const;

    QString elementPlistType() const { return classOf().type; }
    virtual QString elementUserVisibleType() const { return classOf().elementUserVisibleType(); }
    virtual QString title() const { return {}; }
    virtual QString typeToolTip() const { return elementUserVisibleType(); }
    QString settingsToolTip() const { return settingsLines().join("\n"); }
    /// What the tool tip says of the settings; each class adds its lines to those of its base.
    virtual QStringList settingsLines() const { return {}; }
    virtual QString noteToolTip() const { return {}; }
    /// The parts of its tool tip that the user wants to see.
    QString toolTip() const;
    QString localizedEnabledState() const;

    bool setProperties(const QVariantMap &properties) override;
    bool restoreProperties(const QVariantMap &properties) override;

protected:
    bool readsKey(const QString &key) const override;

    QVariant storedEnabled() const;

    Platform::Observations observations_;

private:
    static const Setting settings[];
    QVariant storedIdentifier() const;
    bool takeStoredIdentifier(const QVariant &value);
    bool takeStoredEnabled(const QVariant &value);
    QVariant storedType() const { return classOf().type; }
    QVariant enabledStateProperty() const { return int(enabledState_); }
    bool changeEnabledStateTo(const QVariant &value);
    void restoreUsersChoice(std::optional<bool> choice);
    QVariant userVisibleTypeProperty() const { return elementUserVisibleType(); }

    quint64 identifier_;
    std::weak_ptr<ElementCollection> parent_;
    ElementCollection *container_ = nullptr;
    EnabledState enabledState_ = EnabledState::Active;
    std::optional<bool> usersChoice_; ///< where a block has switched it since
    bool pasted_ = false;
};

/// The shared pointer of an object that is known to have one.
template <class T>
std::shared_ptr<T> shared(T *object)
{
    return object ? std::static_pointer_cast<T>(object->shared_from_this()) : nullptr;
}

template <class T>
std::shared_ptr<Platform::Object> makeElement()
{
    return std::make_shared<T>();
}
