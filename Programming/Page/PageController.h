#pragma once

#include "Platform/Notifications.h"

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
    void updatePagesWithActionsEnabled(bool actionsEnabled);
    bool updatingPages() const { return updatingPages_; }
    /// The number of the pass, or of the settling.
    static quint64 updateGeneration() { return updateGeneration_; }

    /// Whether the values that arrive now are levels and no presses: a block with memory notes them, but
    /// doesn't flip, count or draw.
    static bool isSettling() { return Quiet::current; }

    /// Stands around a change of several steps. Pages settle when the outermost has ended.
    class Settling
    {
    public:
        Settling() { ++depth_; }
        ~Settling()
        {
            if (depth_ == 1 && hasUnsettledPages_)
                settle();
            --depth_;
        }
        Settling(const Settling &) = delete;
        Settling &operator=(const Settling &) = delete;

        void add(ElementPage &page) const;

    private:
        static void settle();
        static inline int depth_ = 0;
        static inline bool hasUnsettledPages_ = false;
    };

    /// While one lives, blocks that ask for sweeps get a settling, and timers that they start are as it says.
    class Quiet
    {
    public:
        explicit Quiet(bool silencesTimers);
        ~Quiet() { current = outer_; }
        Quiet(const Quiet &) = delete;
        Quiet &operator=(const Quiet &) = delete;

        static inline const Quiet *current = nullptr;
        const bool timersAreSilent; ///< their firings settle too

    private:
        const Settling settling_;
        const Quiet *const outer_;
    };

private:
    std::vector<std::shared_ptr<ElementPage>> pagesNeedingUpdate_;
    static inline quint64 updateGeneration_ = 0;
    bool updatingPages_ = false;
    Platform::Observations observations_;
};
