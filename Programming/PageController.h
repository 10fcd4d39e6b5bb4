#pragma once

#include "Platform/Notifications.h"

#include <memory>
#include <vector>

class ElementPage;

/// Runs the passes: sweeps over the pages that owe some, until none does. Each change that is to travel
/// through blocks ends here. Every root group has one.
class PageController
{
public:
    PageController();

    /// Answers whether the caller is to start a pass; otherwise the one that runs takes the page with it.
    bool addPageToUpdateQueue(const std::shared_ptr<ElementPage> &page);
    void addPagesFromControllerToUpdateQueue(const PageController *other);
    /// Drops what is owed.
    void clearPageUpdateQueue() { pagesNeedingUpdate_.clear(); }

    void updatePagesWithActionsEnabled(bool actionsEnabled);
    bool updatingPages() const { return updatingPages_; }
    /// The number of the pass.
    quint64 updateGeneration() const { return updateGeneration_; }

private:
    std::vector<std::shared_ptr<ElementPage>> pagesNeedingUpdate_;
    std::vector<std::shared_ptr<ElementPage>> spare_; ///< storage for the pages of a sweep
    quint64 updateGeneration_ = 0;
    bool updatingPages_ = false;
    Platform::Observations observations_;
};
