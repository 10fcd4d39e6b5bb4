#include "Programming/Page/PageController.h"

#include "Devices/DeviceProgramming.h"
#include "Devices/Sources/SourceController.h"
#include "Platform/Log.h"
#include "Programming/Page/ElementPage.h"

#include <algorithm>

using namespace Platform;

PageController::PageController()
{
    observations_.observe(SourceControllerSourceListDidChangeNotification,
                          [this](const Notification &) { updatePages(); });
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
    const Pass::Change change;
    for (const auto &page : pagesNeedingUpdate_)
        page->settleWhatIsOwed();
    if (!updatingPages_)
        pagesNeedingUpdate_.clear();
}

void PageController::updatePages()
{
    if (updatingPages_)
        return;
    const Pass::Change change;
    updatingPages_ = true;
    Pass::current.begin();
    if (DeviceProgramming::currentEvent.device)
        for (size_t i = 0, count = pagesNeedingUpdate_.size(); i < count; ++i)
            if (pagesNeedingUpdate_[i]->isFrontPage())
                pagesNeedingUpdate_[i]->showPress();
    for (int sweeps = 0; !pagesNeedingUpdate_.empty(); ++sweeps) {
        const bool isTooMany = sweeps == Pass::mostSweeps;
        if (isTooMany)
            logLine("a pass was ended: its pages kept asking for sweeps");
        // Pages that are queued from here on wait for the next sweep.
        for (size_t i = 0, count = pagesNeedingUpdate_.size(); i < count && !isTooMany; ++i)
            pagesNeedingUpdate_[i]->sweep(true);
        std::erase_if(pagesNeedingUpdate_, [&](const auto &page) {
            if (page->updateCount() && !isTooMany)
                return false;
            page->concludeAllUpdates();
            return true;
        });
    }
    updatingPages_ = false;
}
