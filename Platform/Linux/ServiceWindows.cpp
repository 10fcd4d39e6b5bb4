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

ServiceWindows::ServiceWindows(std::function<void()> changed, FrontSource silence)
    : changed_(std::move(changed)), silence_(silence), onServer_(std::make_unique<X11Windows>(changed_))
{
}

std::vector<DesktopWindows::Window> ServiceWindows::all()
{
    std::vector<Window> windows = onServer_->all();
    std::ranges::copy(own_, std::back_inserter(windows));
    return windows;
}

DesktopWindows::Window ServiceWindows::active() { return active_ ? *active_ : onServer_->active(); }

void ServiceWindows::take(const QVariant &windows)
{
    const QVariantList all = windows.toList();
    const bool isTold = windows.typeId() == QMetaType::QVariantList && std::ranges::all_of(all, isWindow);
    const bool wasTold = std::exchange(isTold_, isTold);
    if (isTold || wasTold)
        active_ = Window();
    if (isTold) {
        own_.clear();
        for (const QVariant &each : all) {
            const QVariantList values = each.toList();
            const Window window{values[0].toLongLong(), values[1].toStringList()};
            const bool isOnServer = !window.processId && window.names.isEmpty();
            if (!isOnServer)
                own_.push_back(window);
            if (values[2].toBool())
                active_ = isOnServer ? std::nullopt : std::optional(window);
        }
        if (!wasTold) // the desktop may have started anew, and its X server with it
            onServer_ = std::make_unique<X11Windows>(changed_);
    }
    changed_();
}

} // namespace Platform
