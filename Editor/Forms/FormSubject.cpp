#include "Editor/Forms/FormSubject.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/PropertyLists/Values.h"

using namespace Platform;
using Forms::Values;

namespace
{

/// Also of values that no property list can hold.
bool isSame(const QVariant &a, const QVariant &b) { return a == b || areEqual(a, b); }

} // namespace

void FormSubject::tellChange() const
{
    if (changed)
        changed();
}

SelectedObjects::SelectedObjects(Selection::Elements elements) : elements_(std::move(elements))
{
    UndoStep::begin(); // its form may come to lie where another lay, and would go on with that one's run
    for (const auto &element : elements_) {
        // Numbers may come in a thousand times a second. Their views listen by themselves.
        const NotificationName *inputChanged = element->classOf().inputChanged;
        observations_.observeAll(element.get(), [=, this](const Notification &notification) {
            if (!inputChanged || notification.name != *inputChanged)
                tellChange();
        });
    }
}

/// All of them where no class is named.
Selection::Elements SelectedObjects::ofClass(const char *className) const
{
    Selection::Elements found;
    for (const auto &element : elements_)
        if (!className || element->isKindOf(*classNamed(className)))
            found.push_back(element);
    return found;
}

Values SelectedObjects::values(const char *onlyFor) const
{
    const Selection::Elements elements = ofClass(onlyFor);
    return elements.empty() ? Values()
                            : PropertyHolder::commonPropertiesOfObjects({elements.begin(), elements.end()});
}

std::vector<Values> SelectedObjects::valuesOfEach(const char *onlyFor) const
{
    std::vector<Values> all;
    for (const auto &element : ofClass(onlyFor))
        element->addPropertiesToDictionary(all.emplace_back());
    return all;
}

void SelectedObjects::write(const std::vector<Values> &changes, const void *run, const char *onlyFor)
{
    const Selection::Elements elements = ofClass(onlyFor);
    const auto changeAll = [&] {
        for (size_t i = 0; i < elements.size(); ++i)
            if (changes[i].size() == 1)
                elements[i]->doChange(changes[i].firstKey(), changes[i].first());
            else if (!changes[i].isEmpty())
                elements[i]->restoreProperties(changes[i]);
    };
    CorvaneUndoManager::currentUndoManager()->edit(changeAll, run);
}

void SelectedObjects::edit(const std::function<void(CorvaneElement &)> &change, const void *run)
{
    const auto changeAll = [&] {
        for (const auto &element : elements_)
            change(*element);
    };
    CorvaneUndoManager::currentUndoManager()->edit(changeAll, run);
}

Values Draft::values(const char *) const
{
    Values values = original_;
    values.insert(changes_);
    return values;
}

void Draft::write(const std::vector<Values> &changes, const void *, const char *)
{
    changes_.insert(changes.front());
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
