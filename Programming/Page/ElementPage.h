#pragma once

#include "Platform/Timer.h"
#include "Programming/Page/EvaluationOrder.h"
#include "Programming/Page/LeftOver.h"
#include "Programming/Tree/ElementCollection.h"
#include "Programming/Wiring/ConnectionController.h"

#include <unordered_map>

class ActionElement;

extern const Platform::NotificationName ElementPageChanged;

/// A page of building blocks, and the unit of evaluation: when a block asks for it, the page owes sweeps, and
/// in each its blocks are evaluated in the order in which they feed each other.
class ElementPage : public ElementCollection
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    ElementPage();
    ~ElementPage() override;

    static quint64 numberOfChildrenInDictionary(const QVariantMap &dictionary);
    QVariantMap dictRepresentation() const override;
    void buildChildren(const QVariantMap &dictionary) override;

    ConnectionController *connectionController() const override { return connectionController_.get(); }

    // Sweeps

    /// Has so many sweeps at least evaluate what a change of the block reaches. Answers whether the caller is
    /// to start a pass.
    bool requestUpdates(ActionElement &trigger, quint64 count);
    quint64 updateCount() const { return updateCount_; }
    /// Evaluates the scheduled blocks once.
    void sweep(bool actionsEnabled);
    /// The front page hears presses also while it rests. They are only shown, even if they then wake it.
    void showPress();
    bool isShowingPress() const { return isShowingPress_; }
    /// Whether the page rests, and its wires carry what the keys do so that the editor can show it.
    bool showsKeys() const { return showsKeys_; }
    /// Forgets which blocks were scheduled, and what is still owed.
    void concludeAllUpdates();
    const EvaluationOrder *schedule() const { return schedule_.get(); }
    /// Gives every block its initial value, and lets them settle.
    void resetChildValues() override;

    /// The same for what is no event: see `PageController`.
    void requestSettling(ActionElement &trigger, quint64 count, bool silencesTimers);
    /// The same for what a control has done. While the page only shows that, it counts nowhere else.
    void settleControl(ActionElement &source);
    /// One sweep of that.
    void settle();
    void forgetSettling() { unsettled_ = {}; }
    void settleWhatIsOwed();
    void actionWasMissed() { hasMissedActions_ = true; }
    /// After an edit no block makes up an OFF action, not even one that it misses as the edit settles.
    void forgiveMissedActions();
    /// Has all blocks behind a control whose device has gone let go, unless other keys hold them. Their
    /// timers go on silently.
    void letGoBehind(ActionElement &source, qint32 valueLeft);
    /// What the controls that are down reach.
    using Reach = std::vector<std::pair<ActionElement *, EvaluationOrder::Pointer>>;
    Reach reachOfHeldControls() const;
    /// The same for blocks that such a control no longer reaches. Nobody else may be able to turn them OFF.
    void letGoOfWhatIsCutOff(const Reach &reachBefore);

    // Timers of blocks, one for each

    /// Answers when the timer is to fire next; nothing when it ends. A pass follows.
    using TimerFired = std::optional<Platform::Moment> (*)(ActionElement &element);
    void registerTimingElement(ActionElement &element, Platform::Moment firstFireDate, TimerFired fired);
    void unregisterTimingElement(const ActionElement &element);
    /// What the timer does counts as an event, though a settling has started it.
    void endSilenceOf(ActionElement &element) { timers_[&element].isSilent = false; }
    /// Has the timer of a block that repeats go on without acting if it does so only for a Toggle or latch
    /// whose device is away. Answers whether that is so.
    bool silenceIfLeftOn(ActionElement &element);

    // The page on screen

    Workspace *workspace() const { return workspace_; }
    void setWorkspace(Workspace *workspace);
    Workspace *currentWorkspace() const override { return workspace_; }
    QPointF workspaceOrigin() const { return workspaceOrigin_; }
    void setWorkspaceOrigin(const QPointF &origin) { workspaceOrigin_ = origin; }

    /// The front page takes device events also while it is inactive, so that the editor shows live values.
    bool isFrontPage() const { return isFrontPage_; }
    void becomeFrontPage();
    void resignFrontPage();
    /// Lets the point flash and fade. Answers whether the page is in front.
    bool addConnectionToDisplayList(SingleConnection &connection);
    /// The block's points may go.
    void removeFromDisplayList(const ActionElement &element);

    std::vector<std::shared_ptr<ActionElement>> elements() const;
    std::shared_ptr<ActionElement> elementAtHitAtWorkspaceLocation(const QPointF &location) const;
    std::vector<std::shared_ptr<ActionElement>> elementsIntersectingRect(const QRectF &rect) const;
    std::vector<std::shared_ptr<ActionElement>> elementsSimilarToElement(const ActionElement &element) const;
    QRectF boundsOfAllElements() const;
    /// The far corner of all blocks.
    QSizeF size() const;
    void offsetElementLocationsBy(const QPointF &offset);

    /// What copying or dragging the blocks puts down: they and the page's wires.
    QVariantMap
    dictRepresentationContainingChildren(const std::vector<std::shared_ptr<ActionElement>> &elements) const;
    /// Moves the blocks of a page that was made from copies to this one.
    void pastePage(ElementPage &page);
    /// The page looks different.
    void flushPreview();

    void elementWillLeave(ActionElement &element);
    void addChild(const std::shared_ptr<CorvaneElement> &element, size_t atIndex) override;
    void removeChild(const std::shared_ptr<CorvaneElement> &element) override;
    void doRemoveChildren(const Elements &elements) override;
    void enable() override;
    void disable() override;
    void containerWasDisabled() override;
    void disableChildren() override;
    void hierarchyDidChange() override;
    void registerModifier(const std::shared_ptr<ModifierElement> &modifier) override;
    void unregisterModifier(const std::shared_ptr<ModifierElement> &modifier) override;
    ExportDependencies exportDependencies() const override;
    QStringList settingsLines() const override;

protected:
    bool readsKey(const QString &key) const override;

private:
    static const Setting settings[];
    bool acts() const { return isEnabled() && satisfiesTargetAppRequirements(); }
    template <class IsLost>
    void letGo(const EvaluationOrder::Pointer &reached, const IsLost &isLost);
    void handleTimer(ActionElement &element);
    void endSilenceBehind(ActionElement &trigger);
    void determineInitialValues();
    void showKeys();
    void redisplayConnections();
    void reportProgress() const;
    void redraw() const;

    bool resetBeforeEnable_ = false;
    bool resetBeforeDisable_ = false;

    std::shared_ptr<ConnectionController> connectionController_;
    EvaluationOrder::Pointer schedule_;
    quint64 updateCount_ = 0;
    struct Unsettled {
        std::vector<std::weak_ptr<ActionElement>> triggers;
        quint64 count = 0;
        bool silencesTimers = false;
        bool forgives = false;
        bool isForShow = false;
    } unsettled_;
    bool hasMissedActions_ = false;
    int sweeping_ = 0;
    bool isShowingPress_ = false;
    bool showsKeys_ = false;
    Elements leaving_; ///< blocks that left during a sweep, which may still come to them

    struct PageTimer {
        Platform::Timer timer;
        TimerFired fired = nullptr;
        quint64 registration = 0;
        bool isSilent = false; ///< it was started by a value that is no event, or its device has gone
        bool repeats = false;  ///< it has fired, and goes on
        LeftOver leftOver = LeftOver::None; ///< all of it when a device behind it has gone since it began
        bool isForShow =
            false; ///< a press started it that was only shown, so it is silent once the page wakes
    };
    std::unordered_map<const ActionElement *, PageTimer> timers_;
    quint64 lastTimerRegistration_ = 0;
    bool hasSilentTimers_ = false;

    Workspace *workspace_ = nullptr;
    QPointF workspaceOrigin_;
    bool isFrontPage_ = false;
    std::vector<SingleConnection *> displayList_;
    Platform::Timer displayTimer_;
};
