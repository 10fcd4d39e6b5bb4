#include "Programming/Logic/BooleanGroupElement.h"

#include "Basics/ElementIdentifier.h"
#include "Platform/Log.h"
#include "Programming/Tree/RootGroup.h"

using namespace Platform;

const NotificationName BooleanGroupDidChangeValueIdentifiersNotification{
    "BooleanGroupDidChangeValueIdentifiersNotification"};

namespace
{

using Identifiers = BooleanGroupElement::Identifiers;

QVariant listOf(const Identifiers &identifiers)
{
    return QVariantList(identifiers.begin(), identifiers.end());
}

Identifiers identifiersOf(const QVariant &list)
{
    Identifiers identifiers;
    for (const QVariant &each : list.toList()) {
        if (const auto identifier = identifierValue(each))
            identifiers.insert(*identifier);
        else
            logNoResponse("identifier", "vxwElementIdentifierValue");
    }
    return identifiers;
}

} // namespace

const Setting BooleanGroupElement::settings[] = {
    {.key = "Identifiers",
     .property = "CommonIdentifiers",
     .field = {&BooleanGroupElement::identifiersProperty, &BooleanGroupElement::changeValueIdentifiersTo},
     .reading = Reading::Array,
     .sparse = true,
     .touches = Face,
     .posts = &BooleanGroupDidChangeValueIdentifiersNotification},
    {.property = "UnionIdentifiers", .field = {&BooleanGroupElement::identifiersProperty}},
    {.key = "InputLocksOutput", .field = &BooleanGroupElement::inputLocksOutput_, .sparse = true},
};

const ElementClass BooleanGroupElement::classObject{"BooleanGroupElement",
                                                    ActionElement::classObject,
                                                    makeElement<BooleanGroupElement>,
                                                    {.type = "BooleanGroup",
                                                     .name = "ON/OFF Group",
                                                     .icon = "ElementIcon/BooleanGroup",
                                                     .colors = BlockColors::Logic,
                                                     .inputs = {binaryPoint},
                                                     .outputs = {binaryPoint},
                                                     .settings = settings}};

BooleanGroupElement::BooleanGroupElement()
{
    observations_.observe(SharedValueControllerValuesDidChangeNotification, [this](const Notification &) {
        // One of its groups may have come only now, with an import or an undo.
        registerObservations();
        redraw();
    });
    observations_.observe(SharedValueControllerIdentifiersDidResetNotification,
                          [this](const Notification &notification) {
                              if (notification.sender == sharedValues())
                                  sharedValueIdentifiersDidReset(notification.info);
                          });
}

bool BooleanGroupElement::updateOutputValue(bool actionsEnabled)
{
    const bool isPressed = wasTurnedOn(input());
    // A new press came later than the other member's, so it wins.
    if (std::exchange(isToTurnOff_, false) && !isPressed)
        return setOutput(0, actionsEnabled);
    if (!eventBrought(input()))
        return false;
    const qint32 value = input().value();
    input().useUp();
    if (value == 0 || !isEnabled())
        return false;
    if (value != output().value())
        setOutput(value, actionsEnabled);
    if (actionsEnabled && value == 1 && !observationReferences_.empty())
        if (SharedValueController *controller = sharedValues())
            for (const quint64 identifier : valueIdentifiers_)
                controller->setElementValue(1, identifier, this);
    return true;
}

void BooleanGroupElement::otherMemberTurnedOn()
{
    // On a page that rests the input tells of the past.
    if (output().value() == 0 ||
        (isEnabled() && (input().isFresh() || (inputLocksOutput_ && input().value() == 1))))
        return;
    isToTurnOff_ = true;
    if (isEnabled())
        requestPageUpdates();
    else
        requestSettling();
}

// Its groups

SharedValueController *BooleanGroupElement::sharedValues() const
{
    const auto root = rootGroup();
    return root ? &root->sharedValueController() : nullptr;
}

void BooleanGroupElement::registerObservations()
{
    observationReferences_.clear();
    SharedValueController *controller = sharedValues();
    if (!controller)
        return;
    const auto handler = [this](quint64, qint32, qint32, const void *context) {
        if (context != this)
            otherMemberTurnedOn();
    };
    for (const quint64 identifier : valueIdentifiers_)
        if (auto reference = controller->addValueChangeObserver(identifier, handler))
            observationReferences_.push_back(std::move(reference));
}

void BooleanGroupElement::hierarchyDidChange()
{
    ActionElement::hierarchyDidChange();
    registerObservations();
}

void BooleanGroupElement::tearDown()
{
    observationReferences_.clear();
    ActionElement::tearDown();
}

void BooleanGroupElement::sharedValueIdentifiersDidReset(const QVariantMap &newIdentifiers)
{
    Identifiers renewed;
    for (const quint64 old : valueIdentifiers_)
        renewed.insert(
            identifierValue(newIdentifiers.value(vxwStringWithElementIdentifier(old))).value_or(old));
    valueIdentifiers_ = renewed;
}

void BooleanGroupElement::addExportDependencies(ExportDependencies &dependencies) const
{
    ExportDependencies own;
    own.sharedValueIdentifiers.assign(valueIdentifiers_.begin(), valueIdentifiers_.end());
    dependencies.merge(own);
}

// Settings

QVariant BooleanGroupElement::identifiersProperty() const { return listOf(valueIdentifiers_); }

bool BooleanGroupElement::changeValueIdentifiersTo(const QVariant &value)
{
    const Identifiers identifiers = identifiersOf(value);
    if (identifiers == valueIdentifiers_)
        return false;
    valueIdentifiers_ = identifiers;
    registerObservations();
    return true;
}

void BooleanGroupElement::doAddIdentifiers(const Identifiers &identifiers)
{
    Identifiers all = valueIdentifiers_;
    all.insert(identifiers.begin(), identifiers.end());
    doChange("CommonIdentifiers", listOf(all));
}

void BooleanGroupElement::doRemoveIdentifiers(const Identifiers &identifiers)
{
    Identifiers rest = valueIdentifiers_;
    std::erase_if(rest, [&](quint64 each) { return identifiers.contains(each); });
    doChange("CommonIdentifiers", listOf(rest));
}

bool BooleanGroupElement::commonPropertiesWithDictionary(QVariantMap &properties) const
{
    if (!properties.contains("CommonIdentifiers"))
        return ActionElement::commonPropertiesWithDictionary(properties);
    Identifiers ofAll = identifiersOf(properties.take("CommonIdentifiers"));
    Identifiers ofAny = identifiersOf(properties.take("UnionIdentifiers"));
    const bool removed = ActionElement::commonPropertiesWithDictionary(properties);
    const bool narrowed =
        std::erase_if(ofAll, [&](quint64 each) { return !valueIdentifiers_.contains(each); });
    ofAny.insert(valueIdentifiers_.begin(), valueIdentifiers_.end());
    properties.insert({{"CommonIdentifiers", listOf(ofAll)}, {"UnionIdentifiers", listOf(ofAny)}});
    return removed || narrowed;
}

// Its looks

QStringList BooleanGroupElement::groupNames() const
{
    QStringList names;
    if (const SharedValueController *controller = sharedValues())
        for (const quint64 identifier : controller->sortedIdentifiers())
            if (valueIdentifiers_.contains(identifier))
                names << controller->nameForIdentifier(identifier);
    names.removeAll(QString());
    return names;
}

void BooleanGroupElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    const QStringList names = groupNames();
    builder.backgroundPrimaryValue = names.isEmpty() ? elementUserVisibleType() : names.join(", ");
}

QStringList BooleanGroupElement::settingsLines() const
{
    const QStringList names = groupNames();
    const QString lead = names.isEmpty()     ? localized("Group: <None>")
                         : names.size() == 1 ? localized("Group: ")
                                             : localized("Groups: ");
    return ActionElement::settingsLines() << lead + names.join(", ");
}
