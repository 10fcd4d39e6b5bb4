#include "Programming/Output/OutputElement.h"

#include "Basics/CorvaneUndoManager.h"
#include "Basics/ElementIdentifier.h"
#include "Platform/Log.h"

#include <algorithm>

using namespace Platform;

static const CorvaneTask pauseInChain = [] {
    CorvaneTask taskList;
    taskList.addDelay(millisecondsToFollow);
    return taskList;
}();

const Setting OutputElement::settings[] = {
    {.key = "TriggerElements",
     .property = {},
     .field = {&OutputElement::storedChain, &OutputElement::takeStoredChain},
     .reading = Reading::Array},
};

const ElementClass OutputElement::classObject{
    "OutputElement",
    ActionElement::classObject,
    nullptr,
    {.colors = BlockColors::Output, .inputs = {binaryPoint}, .outputs = {binaryPoint}, .settings = settings}};

// The chain

void OutputElement::connectionsUpdated()
{
    leaveChain();
    ActionElement::connectionsUpdated();
    const OutputConnection *source = input().outputConnection();
    upstream_ = source ? as<OutputElement>(&source->element()) : nullptr;
    if (upstream_)
        upstream_->addDownstreamOutputElement(*this);
}

void OutputElement::leaveChain()
{
    if (upstream_)
        upstream_->removeDownstreamOutputElement(*this);
    upstream_ = nullptr;
}

void OutputElement::addDownstreamOutputElement(OutputElement &element)
{
    // A block takes the place that the document or undo has kept for it. One that is wired anew comes last.
    const bool isUndoing = CorvaneUndoManager::currentUndoManager()->isUndoing();
    for (auto follower = followers_.rbegin(); follower != followers_.rend(); ++follower)
        if (follower->identifier == element.identifier() && follower->hasLeft == isUndoing) {
            *follower = {element.identifier(), &element};
            return;
        }
    followers_.push_back({element.identifier(), &element});
}

void OutputElement::removeDownstreamOutputElement(const OutputElement &element)
{
    const auto follower = std::ranges::find(followers_, &element, &Follower::element);
    if (follower == followers_.end())
        return;
    if (CorvaneUndoManager::currentUndoManager()->isUndoing())
        followers_.erase(follower);
    else
        *follower = {.identifier = element.identifier(), .hasLeft = true};
}

OutputElement *OutputElement::firstDownstream() const
{
    for (const Follower &follower : followers_)
        if (follower.element)
            return follower.element;
    return nullptr;
}

void OutputElement::willBeAddedToParent(ElementCollection *newParent)
{
    ActionElement::willBeAddedToParent(newParent);
    leaveChain();
}

void OutputElement::wasAddedToParent()
{
    ActionElement::wasAddedToParent();
    VirtualDesktop::sharedVirtualDesktop(); // so that its thread runs before the first key is pressed
    startAnew();
}

void OutputElement::hierarchyDidChange()
{
    ActionElement::hierarchyDidChange();
    std::erase_if(followers_,
                  [](const Follower &follower) { return !follower.element && !follower.hasLeft; });
}

QVariant OutputElement::storedChain() const
{
    QVariantList identifiers;
    for (const Follower &follower : followers_)
        if (follower.element)
            identifiers << vxwStringWithElementIdentifier(follower.element->identifier());
    return identifiers;
}

bool OutputElement::takeStoredChain(const QVariant &value)
{
    for (const QVariant &each : value.toList()) {
        if (const auto identifier = identifierValue(each))
            followers_.push_back({*identifier});
        else
            logNoResponse("value", "vxwElementIdentifierValue");
    }
    return true;
}

// What it puts out

void OutputElement::settingChanged(const Setting &setting)
{
    ActionElement::settingChanged(setting);
    if (setting.touches & Effect)
        startAnew();
}

void OutputElement::startAnew()
{
    static quint64 lastHolder = 0;
    letGo();
    holder_ = ++lastHolder;
    rebuildTaskLists();
}

void OutputElement::rebuildTaskLists()
{
    onTaskList_.clear();
    offTaskList_.clear();
    buildCorvaneTasks(onTaskList_, offTaskList_);
    for (TaskLists *taskLists : {&onTaskList_, &offTaskList_})
        for (CorvaneTask &taskList : *taskLists)
            taskList.setHolder(holder_);
}

static OutputElement::TaskLists lastOfWhatEnds;

static void performLastOfWhatEnds()
{
    if (!lastOfWhatEnds.empty())
        VirtualDesktop::sharedVirtualDesktop().perform(std::exchange(lastOfWhatEnds, {}));
}

void OutputElement::performAfterWhatEnds(const TaskLists &taskLists)
{
    lastOfWhatEnds.insert(lastOfWhatEnds.end(), taskLists.begin(), taskLists.end());
    Pass::current.whenSettled(performLastOfWhatEnds);
}

void OutputElement::performAction()
{
    mayHoldKeys_ = true;
    if (output().value())
        performLastOfWhatEnds();
    performTaskList(output().value() ? onTaskList_ : offTaskList_);
}

void OutputElement::makeUpMissedOff()
{
    ActionElement::makeUpMissedOff();
    for (const Follower &follower : followers_)
        if (follower.element)
            follower.element->makeUpMissedOff();
}

void OutputElement::letGo()
{
    if (std::exchange(mayHoldKeys_, false))
        VirtualDesktop::sharedVirtualDesktop().letGo(holder_);
}

void OutputElement::performTaskList(const TaskLists &taskList)
{
    VirtualDesktop &desktop = VirtualDesktop::sharedVirtualDesktop();
    const bool continuesChain = upstream_ && upstream_->firstDownstream() == this && upstream_->transaction_;
    const VirtualDesktop::Transaction transaction =
        continuesChain ? upstream_->transaction_ : desktop.openTaskTransaction();
    transaction_ = transaction;
    transaction->pass = Pass::current.number();
    if (TaskLists &all = transaction->taskLists; !taskList.empty()) {
        const bool mustWait = std::exchange(transaction->needsTime, needsTimeAfter());
        if (!all.empty() && (mustWait || isTyping()))
            all.push_back(pauseInChain);
        all.insert(all.end(), taskList.begin(), taskList.end());
    }
    if (firstDownstream())
        return;
    desktop.closeTaskTransaction(transaction);
    transactionWasClosed(transaction);
}

void OutputElement::transactionWasClosed(const VirtualDesktop::Transaction &transaction)
{
    for (OutputElement *element = this; element && element->transaction_ == transaction;
         element = element->upstream_)
        element->transaction_ = nullptr;
}
