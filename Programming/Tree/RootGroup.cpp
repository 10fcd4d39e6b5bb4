#include "Programming/Tree/RootGroup.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/Localizers.h"
#include "Basics/ProgramRole.h"
#include "Basics/StartupStep.h"
#include "Platform/Log.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/Tree/ProgrammingDocument.h"
#include "Programming/Tree/StandInItem.h"

using namespace Platform;

const NotificationName RootGroupEnabledStateChanged{"RootGroupEnabledStateChanged"};
const NotificationName RootGroupWasWritten{"RootGroupWasWritten"};
const NotificationName RootGroupModifierHierarchyDidChangeNotification{
    "RootGroupModifierHierarchyDidChangeNotification"};

const ElementClass RootGroup::classObject{"RootGroup", ElementGroup::classObject, nullptr, {}};

RootGroup::RootGroup()
{
    RootGroup::disable();
    pageController_ = std::make_unique<PageController>();
    sharedValueController_ = std::make_shared<SharedValueController>();
}

size_t RootGroup::countOfStored(const QVariant &list)
{
    if (!isArray(list))
        return list.isValid(); // it hides at least one
    size_t count = 0;
    for (const QVariant &each : list.toList()) {
        const QVariantMap element = each.toMap();
        if (element["Type"] != SharedValueController::elementPlistType)
            count += 1 + countOfStored(element["Pages"]) + countOfStored(element["Elements"]);
        // Wires that can't be read are left out too.
        if (const QVariant wires = element["Connections"]; wires.isValid() && !isDictionary(wires))
            ++count;
    }
    return count;
}

size_t RootGroup::countOfBuilt(const ElementCollection &collection)
{
    size_t count = 0;
    for (const auto &element : collection.allDescendants())
        count += as<StandInItem>(element) ? countOfStored(QVariantList{element->dictRepresentation()}) : 1;
    return count;
}

std::shared_ptr<RootGroup> RootGroup::defaultRootGroup()
{
    // Never destroyed: what its elements hold may be gone by then.
    static const auto &root = *new std::shared_ptr<RootGroup>(std::make_shared<RootGroup>());
    return root;
}

// Building

void RootGroup::buildPages(const QVariantList &dictionaries)
{
    const Pass::Change change;
    for (const QVariant &each : dictionaries) {
        const QVariantMap dictionary = each.toMap();
        if (dictionary.value("Type") != SharedValueController::elementPlistType)
            continue;
        if (const auto values = std::make_shared<SharedValueController>();
            values->initWithDictionary(dictionary))
            sharedValueController_ = values;
    }
    modifierHierarchyWillChange();
    ElementGroup::buildPages(dictionaries);
    modifierHierarchyDidChange();
}

void RootGroup::rebuild()
{
    postStartupStep(this, localized("Reading User Programming…"));
    const bool masterEnable = CorvanePrefs::sharedPrefs().masterEnable;
    const ProgrammingDocument::Programming programming = ProgrammingDocument::read();

    quint64 count = 0;
    for (const QVariant &each : programming.dictionaries) {
        if (!isDictionary(each)) {
            logNotA("dict", "dictionary");
            continue;
        }
        const QVariantMap dictionary = each.toMap();
        const quint64 elements = ElementPage::numberOfChildrenInDictionary(dictionary);
        count += elements ? elements : ElementGroup::numberOfChildrenInDictionary(dictionary);
    }
    post(EditorDelegateStartupStep, this, {{EditorDelegateStartupStepTotalCountKey, count}});

    disable();
    const size_t present = countOfBuilt(*this);
    buildPages(programming.dictionaries);
    if (programRole() == ProgramRole::Editor && programming.source == ProgrammingDocument::Document &&
        countOfBuilt(*this) < present + countOfStored(programming.dictionaries))
        ProgrammingDocument::keepCopyOf(programming.path);
    if (programming.source == ProgrammingDocument::DefaultProgramming)
        currentElementController()->resetElementIdentifiers(true);
    if (programming.source == ProgrammingDocument::OldSettings)
        writeToFile();
    if (masterEnable)
        enable();
}

bool RootGroup::writeToFile(QString *problem)
{
    if (this != defaultRootGroup().get() || !ProgrammingDocument::write(arrayRepresentation(), problem))
        return false;
    post(RootGroupWasWritten, this);
    return true;
}

QVariantList RootGroup::arrayRepresentation() const
{
    return QVariantList{sharedValueController_->dictionaryRepresentation()}
           << dictRepresentation().value("Pages").toList();
}

ElementCollection::Elements RootGroup::pastedChildrenFromArray(const QVariantList &dictionaries,
                                                               bool inFuture, IdentifierMap *identifierMap,
                                                               bool wasCut)
{
    const auto temporary = std::make_shared<RootGroup>();
    temporary->buildPages(dictionaries);
    const IdentifierMap newIdentifiers = temporary->currentElementController()->resetElementIdentifiers(
        inFuture, wasCut ? defaultRootGroup()->currentElementController() : nullptr);
    if (identifierMap)
        *identifierMap = newIdentifiers;
    temporary->setPasted(true);
    // Modifiers bind themselves anew in the tree that takes them, where others may gate the same blocks.
    temporary->modifierHierarchyWillChange();
    const Elements pasted = temporary->children();
    temporary->removeAllChildren();
    return pasted;
}

// Activity

void RootGroup::enable()
{
    ElementGroup::enable();
    post(RootGroupEnabledStateChanged, this);
}

void RootGroup::disable()
{
    suspend();
    post(RootGroupEnabledStateChanged, this);
}

void RootGroup::suspend()
{
    ElementGroup::disable();
    if (pageController_)
        pageController_->clearPageUpdateQueue();
}

void RootGroup::resume()
{
    if (CorvanePrefs::sharedPrefs().masterEnable)
        ElementGroup::enable();
}

// The tree

PageController *RootGroup::currentPageController() const
{
    return pageController_ ? pageController_.get() : ElementGroup::currentPageController();
}

void RootGroup::wasAddedToParent()
{
    ElementGroup::wasAddedToParent();
    const auto queued = std::move(pageController_);
    if (PageController *above = ElementGroup::currentPageController())
        above->addPagesFromControllerToUpdateQueue(queued.get());
}

void RootGroup::registerModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    modifierController_.registerModifier(modifier);
}

void RootGroup::unregisterModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    modifierController_.unregisterModifier(modifier);
}

void RootGroup::modifierHierarchyDidChange()
{
    ElementGroup::modifierHierarchyDidChange();
    post(RootGroupModifierHierarchyDidChangeNotification, this);
}
