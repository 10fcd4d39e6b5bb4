#include "Programming/PageController.h"

#include "Devices/Sources/SourceController.h"
#include "Platform/Log.h"
#include "Programming/ElementPage.h"

#include <algorithm>

using namespace Platform;

namespace
{

/// Pages may ask for each other again and again. No programming needs nearly as many sweeps in one pass.
constexpr int mostSweeps = 10'000;

} // namespace

PageController::PageController()
{
    observations_.observe(SourceControllerSourceListDidChangeNotification,
                          [this](const Notification &) { updatePagesWithActionsEnabled(true); });
}

bool PageController::addPageToUpdateQueue(const std::shared_ptr<ElementPage> &page)
{
    if (!page)
        return logNil("page");
    if (std::find(pagesNeedingUpdate_.begin(), pagesNeedingUpdate_.end(), page) == pagesNeedingUpdate_.end())
        pagesNeedingUpdate_.push_back(page);
    return !updatingPages_;
}

void PageController::addPagesFromControllerToUpdateQueue(const PageController *other)
{
    if (other)
        pagesNeedingUpdate_.insert(pagesNeedingUpdate_.end(), other->pagesNeedingUpdate_.begin(),
                                   other->pagesNeedingUpdate_.end());
}

void PageController::updatePagesWithActionsEnabled(bool actionsEnabled)
{
    updatingPages_ = true;
    ++updateGeneration_;
    std::vector<std::shared_ptr<ElementPage>> pages = std::move(spare_);
    for (int sweeps = 0; !pagesNeedingUpdate_.empty(); ++sweeps) {
        const bool isTooMany = sweeps == mostSweeps;
        if (isTooMany)
            logLine("a pass was ended: its pages kept asking for sweeps");
        // Pages that are queued from here on wait for the next sweep.
        pages = pagesNeedingUpdate_;
        size_t finished = 0;
        for (auto &page : pages)
            if (isTooMany || !page->sweep(actionsEnabled))
                std::swap(pages[finished++], page);
        pages.resize(finished);
        for (const auto &page : pages) {
            page->concludeAllUpdates();
            std::erase(pagesNeedingUpdate_, page);
        }
    }
    pages.clear();
    spare_ = std::move(pages);
    updatingPages_ = false;
}
