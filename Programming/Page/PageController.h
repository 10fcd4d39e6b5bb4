#pragma once

#include "Platform/Notifications.h"
#include "Programming/Wiring/Pass.h"

#include <memory>
#include <vector>

class ElementPage;

/// Runs the passes: sweeps over the pages that owe some, until none does. Each change that is to travel
/// through blocks ends here. Every root group has one.
///
/// Events travel in passes, and blocks act on them. What is no event (an initial value, a new wire, a control
/// that has moved while its page rested) settles instead: blocks take the new values and let go of what no
/// longer holds, but none acts, and nothing of it is left for a later pass to act on.
class PageController
{
public:
    PageController();

    /// Answers whether the caller is to start a pass; otherwise the one that runs takes the page with it.
    bool addPageToUpdateQueue(ElementPage &page);
    void addPagesFromControllerToUpdateQueue(const PageController *other);
    /// What is owed settles.
    void clearPageUpdateQueue();

    /// Within a pass it does nothing: the one that runs goes on.
    void updatePages();
    /// The number of the pass, or of the settling.
    static quint64 updateGeneration() { return Pass::current.number(); }

private:
    std::vector<std::shared_ptr<ElementPage>> pagesNeedingUpdate_;
    bool updatingPages_ = false;
    Platform::Observations observations_;
};
