#include "Editor/Shared/Selection.h"

#include "Programming/Page/ActionElement.h"

namespace Selection
{

const Platform::NotificationName ActionElementSelectionChanged{"ActionElementSelectionChanged"};
const Platform::NotificationName ElementCollectionSelectionChangedNotification{
    "ElementCollectionSelectionChangedNotification"};

static std::vector<std::weak_ptr<CorvaneElement>> announced;

void announce(const Elements &elements, const QVariantMap &userInfo)
{
    announced.assign(elements.begin(), elements.end());
    const bool areBlocks = !elements.empty() && Platform::as<ActionElement>(elements.front());
    Platform::post(areBlocks ? ActionElementSelectionChanged : ElementCollectionSelectionChangedNotification,
                   nullptr, userInfo);
}

Elements current()
{
    Elements elements;
    for (const auto &each : announced)
        if (auto element = each.lock())
            elements.push_back(std::move(element));
    return elements;
}

} // namespace Selection
