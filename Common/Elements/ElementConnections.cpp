#include "Common/Elements/ElementConnections.h"

#include "Common/Elements/ActionElement.h"
#include "Common/Elements/ConnectionController.h"

#include <algorithm>
#include <cmath>

namespace
{

quint64 pointIdentifier(const ActionElement &element, bool isInput, size_t index)
{
    return (element.identifier() & ~quint64(0xFF)) | (isInput ? 0x80 : 0) | (index & 0x7F);
}

template <class Points> auto hit(const Points &points, const QPointF &location) -> decltype(points.front().get())
{
    for (const auto &point : points) {
        const QPointF distance = point->locationInWorkspace() - location;
        if (std::abs(distance.x()) <= 16 && std::abs(distance.y()) <= 6)
            return point.get();
    }
    return nullptr;
}

bool isOccupied(const InputConnection &input) { return input.outputConnection(); }
bool isOccupied(const OutputConnection &output) { return !output.inputConnections().empty(); }

template <class Own, class Others>
bool match(const Own &own, const Others &others, size_t from, bool allowOccupied)
{
    for (size_t i = 0; i < own.size() && from + i < others.size(); ++i) {
        if (own[i]->type() != others[from + i]->type())
            return false;
        if (!allowOccupied && (isOccupied(*own[i]) || isOccupied(*others[from + i])))
            return false;
    }
    return true;
}

} // namespace

void ElementConnections::describe(std::span<const ConnectionRow> inputRows, std::span<const ConnectionRow> outputRows)
{
    ConnectionController *controller = element_.connectionController();
    while (inputs_.size() > inputRows.size()) {
        if (controller)
            controller->unregisterInput(*inputs_.back());
        inputs_.pop_back();
    }
    while (outputs_.size() > outputRows.size()) {
        if (controller)
            controller->unregisterOutput(*outputs_.back());
        outputs_.pop_back();
    }
    for (size_t i = 0; i < inputRows.size(); ++i) {
        if (i < inputs_.size())
            inputs_[i]->setRow(inputRows[i]);
        else
            inputs_.push_back(
                std::make_unique<InputConnection>(element_, inputRows[i], pointIdentifier(element_, true, i)));
    }
    for (size_t i = 0; i < outputRows.size(); ++i) {
        if (i < outputs_.size())
            outputs_[i]->setRow(outputRows[i]);
        else
            outputs_.push_back(
                std::make_unique<OutputConnection>(element_, outputRows[i], pointIdentifier(element_, false, i)));
    }
    if (controller)
        controller->registerConnections(*this);
}

void ElementConnections::rebuildIdentifiers()
{
    for (size_t i = 0; i < inputs_.size(); ++i)
        inputs_[i]->setIdentifier(pointIdentifier(element_, true, i));
    for (size_t i = 0; i < outputs_.size(); ++i)
        outputs_[i]->setIdentifier(pointIdentifier(element_, false, i));
}

void ElementConnections::registerConnections()
{
    if (ConnectionController *controller = element_.connectionController())
        controller->registerConnections(*this);
}

void ElementConnections::unregisterConnections()
{
    if (ConnectionController *controller = element_.connectionController())
        controller->unregisterConnections(*this);
}

void ElementConnections::discoverConnections()
{
    ConnectionController *controller = element_.connectionController();
    if (!controller)
        return;
    for (const auto &input : inputs_)
        controller->doAssignInput(*input, input->locationInWorkspace(), false, true);
    for (const auto &output : outputs_)
        controller->doAssignOutput(*output, output->locationInWorkspace(), false, true);
}

void ElementConnections::invalidateInputValues()
{
    for (const auto &input : inputs_)
        input->setValidValue(false);
}

void ElementConnections::invalidateOutputValues()
{
    for (const auto &output : outputs_)
        output->setValidValue(false);
}

InputConnection *ElementConnections::inputConnectionHitAtWorkspaceLocation(const QPointF &location) const
{
    return hit(inputs_, location);
}

OutputConnection *ElementConnections::outputConnectionHitAtWorkspaceLocation(const QPointF &location) const
{
    return hit(outputs_, location);
}

bool ElementConnections::inputsMatchOutputsOf(const ElementConnections &other, size_t from, bool allowOccupied) const
{
    return match(inputs_, other.outputs_, from, allowOccupied);
}

bool ElementConnections::outputsMatchInputsOf(const ElementConnections &other, size_t from, bool allowOccupied) const
{
    return match(outputs_, other.inputs_, from, allowOccupied);
}

std::vector<ActionElement *> ElementConnections::conditionElements() const
{
    std::vector<ActionElement *> elements;
    for (const auto &input : inputs_)
        elements.push_back(input->outputConnection() ? &input->outputConnection()->element() : nullptr);
    return elements;
}

std::vector<ActionElement *> ElementConnections::clientElements() const
{
    std::vector<ActionElement *> elements;
    for (const auto &output : outputs_)
        for (const InputConnection *input : output->inputConnections())
            if (std::find(elements.begin(), elements.end(), &input->element()) == elements.end())
                elements.push_back(&input->element());
    return elements;
}
