#pragma once

#include "Platform/Timer.h"
#include "Programming/Page/EvaluationOrder.h"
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
    /// "Nobody hears the keys of a page that rests", but for the editor: whether the wires carry them to be
    /// shown.
    bool showsKeys() const { return showsKeys_; }
    /// Forgets which blocks were scheduled, and what is still owed.
    void concludeAllUpdates();
    const EvaluationOrder *schedule();
    /// Gives every block its initial value, and lets them settle.
    void resetChildValues() override;

    /// The same for what is no event: see `PageController`.
    void requestSettling(ActionElement &trigger, quint64 count);
    /// One sweep of that.
    void settle();
    void forgetSettling() { unsettled_ = {}; }
    void settleWhatIsOwed();
    /// Has all blocks behind one let go, unless other keys hold them, since nobody else may be able to turn
    /// them OFF: the device of its control has gone, or its wire was cut. Their timers go on silently.
    void letGoBehind(ActionElement &source);

    // Timers of blocks, one for each

    /// Answers when the timer is to fire next; nothing when it ends. A pass follows.
    using TimerFired = std::optional<Platform::Moment> (*)(ActionElement &element);
    void registerTimingElement(ActionElement &element, Platform::Moment firstFireDate, TimerFired fired);
    void unregisterTimingElement(const ActionElement &element);
    /// Has the timer act though no event has started it.
    void endSilenceOf(ActionElement &element) { timers_[&element].silentSince.reset(); }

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
    void handleTimer(ActionElement &element);
    void determineInitialValues();
    void resetBeforeRest();
    void showKeys();
    void redisplayConnections();
    void reportProgress() const;
    void redraw() const;

    bool resetBeforeEnable_ = false;
    bool resetBeforeDisable_ = false;

    std::shared_ptr<ConnectionController> connectionController_;
    EvaluationOrder::Pointer schedule_;    ///< "all blocks behind the one that has heard of" an event
    std::vector<ActionElement *> joining_; ///< others that have heard of it since
    quint64 updateCount_ = 0;              ///< sweeps that the pass owes them
    struct Unsettled {                     ///< the same for what "settles"
        std::vector<std::weak_ptr<ActionElement>> triggers;
        quint64 count = 0;
    } unsettled_;
    int sweeping_ = 0; ///< sweeps under way, since a block may act on its own page
    bool showsKeys_ = false;
    Elements leaving_; ///< blocks that left during a sweep, which may still come to them

    struct PageTimer {
        Platform::Timer timer;
        TimerFired fired = nullptr;
        quint64 registration = 0;
        /// "One that no event has started doesn't act": the pass that has, or 0 when its device has gone.
        /// It acts only for a key that was pressed later, while that is held.
        std::optional<quint64> silentSince;
    };
    std::unordered_map<const ActionElement *, PageTimer> timers_;
    quint64 lastTimerRegistration_ = 0;

    Workspace *workspace_ = nullptr;
    QPointF workspaceOrigin_;
    bool isFrontPage_ = false;
    std::vector<SingleConnection *> displayList_;
    Platform::Timer displayTimer_;
};
