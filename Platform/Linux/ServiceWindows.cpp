#include "Platform/Linux/ServiceWindows.h"

#include <algorithm>

namespace Platform
{

namespace
{

bool isWindow(const QVariant &told)
{
    const QVariantList values = told.toList();
    return values.size() == 3 && values[0].typeId() == QMetaType::ULongLong &&
           values[1].typeId() == QMetaType::QVariantList && values[2].typeId() == QMetaType::ULongLong;
}

} // namespace

ServiceWindows::ServiceWindows(std::function<void()> changed, FrontSource silence,
                               const BusService::Object &lock)
    : changed_(std::move(changed)), silence_(silence), lock_(lock, [this](const QVariant &isLocked) {
          isLocked_ = isLocked.toBool();
          changed_();
      })
{
    lock_.waitForAnswers(restOfStart());
}

std::vector<DesktopWindows::Window> ServiceWindows::all()
{
    std::vector<Window> windows = onServer_.all();
    std::ranges::copy(own_, std::back_inserter(windows));
    return windows;
}

DesktopWindows::Window ServiceWindows::active()
{
    if (isLocked_)
        return {};
    return active_ ? *active_ : onServer_.active();
}

void ServiceWindows::take(const QVariant &windows)
{
    const QVariantList all = windows.toList();
    isTold_ = windows.typeId() == QMetaType::QVariantList && std::ranges::all_of(all, isWindow);
    own_.clear();
    active_ = isTold_ ? std::optional(Window()) : std::nullopt;
    for (const QVariant &each : isTold_ ? all : QVariantList()) {
        const QVariantList values = each.toList();
        const Window window{values[0].toLongLong(), values[1].toStringList()};
        const bool isOnServer = !window.processId && window.names.isEmpty();
        if (!isOnServer)
            own_.push_back(window);
        if (values[2].toBool())
            active_ = isOnServer ? std::nullopt : std::optional(window);
    }
    changed_();
}

} // namespace Platform
