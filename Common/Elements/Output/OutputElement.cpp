#include "Common/Elements/Output/OutputElement.h"

#include "Common/Elements/ElementIdentifier.h"
#include "Platform/Log.h"

#include <algorithm>

using namespace Platform;

const Setting OutputElement::settings[] = {
    {.key = "TriggerElements",
     .property = {},
     .field = {&OutputElement::storedChain, &OutputElement::takeStoredChain},
     .reading = Reading::Array},
};

const ElementClass OutputElement::classObject{
    "OutputElement", ActionElement::classObject, nullptr, {.colors = BlockColors::Output, .settings = settings}};

std::span<const ConnectionRow> OutputElement::inputRows() const
{
    static constexpr ConnectionRow rows[] = {{ConnectionType::Binary, 90}};
    return rows;
}

std::span<const ConnectionRow> OutputElement::outputRows() const { return OutputElement::inputRows(); }

// The chain

void OutputElement::connectionsUpdated()
{
    leaveChain();
    ActionElement::connectionsUpdated();
    const OutputConnection *source = connections().inputAtIndex(0)->outputConnection();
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
    // The order of a chain is stored; a block takes the place that was kept for it.
    for (Follower &follower : followers_)
        if (follower.identifier == element.identifier()) {
            follower.element = &element;
            return;
        }
    followers_.push_back({element.identifier(), &element});
}

void OutputElement::removeDownstreamOutputElement(const OutputElement &element)
{
    std::erase_if(followers_, [&](const Follower &follower) {
        return follower.element == &element || follower.identifier == element.identifier();
    });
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

void OutputElement::hierarchyDidChange()
{
    ActionElement::hierarchyDidChange();
    std::erase_if(followers_, [](const Follower &follower) { return !follower.element; });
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
    flushTaskLists();
}

void OutputElement::performAction()
{
    if (!std::exchange(hasTaskLists_, true)) {
        onTaskList_.clear();
        offTaskList_.clear();
        buildCorvaneTasks(onTaskList_, offTaskList_);
    }
    performTaskList(connections().outputAtIndex(0)->value() ? onTaskList_ : offTaskList_);
}

void OutputElement::performTaskList(const TaskLists &taskList)
{
    VirtualDesktop &desktop = VirtualDesktop::sharedVirtualDesktop();
    const bool continuesChain = upstream_ && upstream_->firstDownstream() == this && upstream_->transaction_;
    const VirtualDesktop::Transaction transaction =
        continuesChain ? upstream_->transaction_ : desktop.openTaskTransaction();
    transaction_ = transaction;
    transaction->taskLists.insert(transaction->taskLists.end(), taskList.begin(), taskList.end());
    if (firstDownstream())
        return;
    desktop.closeTaskTransaction(transaction);
    transactionWasClosed(transaction);
}

void OutputElement::transactionWasClosed(const VirtualDesktop::Transaction &transaction)
{
    for (OutputElement *element = this; element && element->transaction_ == transaction; element = element->upstream_)
        element->transaction_ = nullptr;
}
