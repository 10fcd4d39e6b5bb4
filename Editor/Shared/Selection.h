#pragma once

#include "Platform/Notifications.h"
#include "Programming/Tree/CorvaneElement.h"

/// What the user selected last, in the outline, among the tiles or on a page. Inspectors show it.
namespace Selection
{

using Elements = std::vector<std::shared_ptr<CorvaneElement>>;

/// Posted for blocks, and for all else that can be selected.
extern const Platform::NotificationName ActionElementSelectionChanged;
extern const Platform::NotificationName ElementCollectionSelectionChangedNotification;

/// The primary one comes first. Posts the notification that fits them, with the user info.
void announce(const Elements &elements, const QVariantMap &userInfo = {});
/// Those of the last announcement that still exist.
Elements current();

} // namespace Selection
