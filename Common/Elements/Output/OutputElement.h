#pragma once

#include "Common/Elements/ActionElement.h"
#include "Common/VirtualDesktop/VirtualDesktop.h"

#include <variant>

/// Base of the blocks that type, click and point. Their output repeats their input, so that they can be chained; what a
/// chain puts out leaves together, in its order.
class OutputElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    using TaskLists = std::vector<CorvaneTask>;

    std::span<const ConnectionRow> inputRows() const override;
    std::span<const ConnectionRow> outputRows() const override;
    void connectionsUpdated() override;
    void willBeAddedToParent(ElementCollection *newParent) override;
    void hierarchyDidChange() override;

    /// Performs what the new value of the output asks for.
    void performAction() override;

protected:
    /// Builds what is put out when the block turns ON and OFF. Called before the first action, and after
    /// `flushTaskLists`.
    virtual void buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const = 0;
    /// A setting that decides what is put out has changed.
    void flushTaskLists() { hasTaskLists_ = false; }
    void settingChanged(const Setting &setting) override;
    /// Puts the lists out, with those of the chain that the block is in. An empty list keeps the chain going.
    void performTaskList(const TaskLists &taskList);

private:
    static const Setting settings[];
    QVariant storedChain() const;
    bool takeStoredChain(const QVariant &value);
    void addDownstreamOutputElement(OutputElement &element);
    void removeDownstreamOutputElement(const OutputElement &element);
    void leaveChain();
    OutputElement *firstDownstream() const;
    void transactionWasClosed(const VirtualDesktop::Transaction &transaction);

    TaskLists onTaskList_;
    TaskLists offTaskList_;
    bool hasTaskLists_ = false;

    /// An output block that follows this one. While a page is read, blocks are known by their identifiers only.
    struct Follower {
        quint64 identifier;
        OutputElement *element = nullptr;
    };
    std::vector<Follower> followers_;
    OutputElement *upstream_ = nullptr;
    VirtualDesktop::Transaction transaction_; ///< what this block last put its lists into, while that is open
};
