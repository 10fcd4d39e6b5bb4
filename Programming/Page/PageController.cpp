#include "Programming/Page/PageController.h"

#include "Devices/Sources/SourceController.h"
#include "Platform/Log.h"
#include "Programming/Page/ElementPage.h"

#include <algorithm>

using namespace Platform;

namespace
{

/// Pages may ask for each other again and again. No programming needs nearly as many sweeps in one pass.
constexpr int mostSweeps = 10'000;

std::vector<std::weak_ptr<ElementPage>> unsettledPages;

} // namespace

PageController::PageController()
{
    observations_.observe(SourceControllerSourceListDidChangeNotification,
                          [this](const Notification &) { updatePagesWithActionsEnabled(true); });
}

bool PageController::addPageToUpdateQueue(ElementPage &page)
{
    if (std::ranges::none_of(pagesNeedingUpdate_, [&](const auto &each) { return each.get() == &page; }))
        pagesNeedingUpdate_.push_back(shared(&page));
    return !updatingPages_;
}

void PageController::addPagesFromControllerToUpdateQueue(const PageController *other)
{
    if (other)
        pagesNeedingUpdate_.insert(pagesNeedingUpdate_.end(), other->pagesNeedingUpdate_.begin(),
                                   other->pagesNeedingUpdate_.end());
}

void PageController::clearPageUpdateQueue()
{
    const Settling settling;
    for (const auto &page : pagesNeedingUpdate_)
        page->settleWhatIsOwed();
    if (!updatingPages_)
        pagesNeedingUpdate_.clear();
}

void PageController::updatePagesWithActionsEnabled(bool actionsEnabled)
{
    if (updatingPages_)
        return;
    const Settling settling;
    updatingPages_ = true;
    ++updateGeneration_;
    for (int sweeps = 0; !pagesNeedingUpdate_.empty(); ++sweeps) {
        const bool isTooMany = sweeps == mostSweeps;
        if (isTooMany)
            logLine("a pass was ended: its pages kept asking for sweeps");
        // Pages that are queued from here on wait for the next sweep.
        for (size_t i = 0, count = pagesNeedingUpdate_.size(); i < count && !isTooMany; ++i)
            pagesNeedingUpdate_[i]->sweep(actionsEnabled);
        std::erase_if(pagesNeedingUpdate_, [&](const auto &page) {
            if (page->updateCount() && !isTooMany)
                return false;
            page->concludeAllUpdates();
            return true;
        });
    }
    updatingPages_ = false;
}

void PageController::Settling::add(ElementPage &page) const
{
    unsettledPages.push_back(shared(&page));
    hasUnsettledPages_ = true;
}

void PageController::Settling::settle()
{
    ++updateGeneration_;
    for (int sweeps = 0; !unsettledPages.empty(); ++sweeps) {
        if (sweeps == mostSweeps)
            logLine("a settling was ended: its pages kept asking for sweeps");
        for (const auto &each : std::exchange(unsettledPages, {}))
            if (const auto page = each.lock())
                sweeps < mostSweeps ? page->settle() : page->forgetSettling();
    }
    hasUnsettledPages_ = false;
}

PageController::Quiet::Quiet(bool silencesTimers)
    : timersAreSilent(silencesTimers), outer_(std::exchange(current, this))
{
}
