#include "Editor/Forms/FormSubject.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/PropertyLists/Values.h"

using namespace Platform;
using Forms::Values;

namespace
{

bool isOfClass(const CorvaneElement &element, const char *className)
{
    return !className || element.isKindOf(*classNamed(className));
}

/// Also of values that no property list can hold.
bool isSame(const QVariant &a, const QVariant &b) { return a == b || areEqual(a, b); }

Values valuesOf(const CorvaneElement &element)
{
    Values values;
    element.addPropertiesToDictionary(values);
    return values;
}

} // namespace

void FormSubject::tellChange() const
{
    if (changed)
        changed();
}

SelectedObjects::SelectedObjects(Selection::Elements elements) : elements_(std::move(elements))
{
    for (const auto &element : elements_) {
        // Numbers may come in a thousand times a second. Their views listen by themselves.
        const NotificationName *inputChanged = element->classOf().inputChanged;
        observations_.observeAll(element.get(), [=, this](const Notification &notification) {
            if (!inputChanged || notification.name != *inputChanged)
                tellChange();
        });
    }
}

Values SelectedObjects::values(const char *onlyFor) const
{
    std::vector<std::shared_ptr<Object>> objects;
    for (const auto &element : elements_)
        if (isOfClass(*element, onlyFor))
            objects.push_back(element);
    return objects.empty() ? Values() : PropertyHolder::commonPropertiesOfObjects(objects);
}

std::vector<Values> SelectedObjects::valuesOfEach(const char *onlyFor) const
{
    std::vector<Values> all;
    for (const auto &element : elements_)
        if (isOfClass(*element, onlyFor))
            all.push_back(valuesOf(*element));
    return all;
}

void SelectedObjects::write(const Change &change, const void *run, const char *onlyFor)
{
    const auto changeOne = [&](CorvaneElement &element) {
        const Values changes = isOfClass(element, onlyFor) ? change(valuesOf(element)) : Values();
        if (changes.size() == 1)
            element.doChange(changes.firstKey(), changes.first());
        else if (!changes.isEmpty())
            element.restoreProperties(changes);
    };
    edit(changeOne, run);
}

void SelectedObjects::edit(const std::function<void(CorvaneElement &)> &change, const void *run)
{
    // This edit must not join what was done to the object on its page.
    if (!std::exchange(hasWritten_, true))
        UndoStep::begin();

    const auto changeAll = [&] {
        for (const auto &element : elements_)
            change(*element);
    };
    elements_.size() > 1 ? CorvaneUndoManager::currentUndoManager()->editSeveral(changeAll, run)
                         : changeAll();
}

Values Draft::values(const char *) const
{
    Values values = original_;
    values.insert(changes_);
    return values;
}

void Draft::write(const Change &change, const void *, const char *)
{
    changes_.insert(change(values()));
    dropWhatEqualsOriginal();
}

void Draft::setOriginal(Values original)
{
    changes_.removeIf([&](Values::iterator each) {
        return !isSame(original_.value(each.key()), original.value(each.key()));
    });
    original_ = std::move(original);
    dropWhatEqualsOriginal();
}

void Draft::discardChanges()
{
    changes_.clear();
    tellChange();
}

void Draft::dropWhatEqualsOriginal()
{
    changes_.removeIf([this](Values::iterator each) { return isSame(original_.value(each.key()), *each); });
    tellChange();
}
