#include "Programming/Wiring/ElementConnections.h"

#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Wiring/ConnectionController.h"

#include <algorithm>
#include <cmath>

namespace
{

template <class Point>
quint64 pointIdentifier(const ActionElement &element, size_t index)
{
    constexpr quint64 kind = std::is_same_v<Point, InputConnection> ? 0x80 : 0;
    return (element.identifier() & ~quint64(0xFF)) | kind | (index & 0x7F);
}

template <class Points>
auto hit(const Points &points, const QPointF &location) -> decltype(points.front().get())
{
    for (const auto &point : points) {
        const QPointF distance = point->locationInWorkspace() - location;
        if (std::abs(distance.x()) <= 16 && std::abs(distance.y()) <= 6)
            return point.get();
    }
    return nullptr;
}

bool isOccupied(const InputConnection &input) { return input.outputConnection(); }
bool isOccupied(const OutputConnection &output) { return !output.inputConnections().isEmpty(); }

template <class Own, class Others>
bool match(const Own &own, const Others &others, size_t from, bool allowOccupied)
{
    for (qsizetype i = 0; i < own.size() && qsizetype(from) + i < others.size(); ++i) {
        const auto &other = others[qsizetype(from) + i];
        if (own[i]->type() != other->type())
            return false;
        if (!allowOccupied && (isOccupied(*own[i]) || isOccupied(*other)))
            return false;
    }
    return true;
}

} // namespace

void ElementConnections::describe(std::span<const ConnectionRow> inputRows,
                                  std::span<const ConnectionRow> outputRows)
{
    ConnectionController *controller = element_.connectionController();
    const Pass::Change change;
    if (controller)
        controller->pointsWillMove(*this);
    if (const auto page = element_.page())
        page->removeFromDisplayList(element_);
    const auto fit = [&]<class Point>(auto &points, std::span<const ConnectionRow> rows,
                                      std::type_identity<Point>) {
        while (points.size() > qsizetype(rows.size())) {
            if (controller)
                controller->unregisterConnection(*points.back());
            points.pop_back();
        }
        for (size_t i = 0; i < rows.size(); ++i) {
            if (qsizetype(i) < points.size())
                points[qsizetype(i)]->setRow(rows[i]);
            else
                points.push_back(
                    std::make_unique<Point>(element_, rows[i], pointIdentifier<Point>(element_, i)));
        }
    };
    fit(inputs_, inputRows, std::type_identity<InputConnection>());
    fit(outputs_, outputRows, std::type_identity<OutputConnection>());
    if (controller)
        controller->registerConnections(*this);
}

void ElementConnections::rebuildIdentifiers()
{
    for (size_t i = 0; i < inputCount(); ++i)
        inputAtIndex(i)->setIdentifier(pointIdentifier<InputConnection>(element_, i));
    for (size_t i = 0; i < outputCount(); ++i)
        outputAtIndex(i)->setIdentifier(pointIdentifier<OutputConnection>(element_, i));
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

void ElementConnections::useUpInputs()
{
    for (const auto &input : inputs_)
        input->useUp();
}

InputConnection *ElementConnections::inputConnectionHitAtWorkspaceLocation(const QPointF &location) const
{
    return hit(inputs_, location);
}

OutputConnection *ElementConnections::outputConnectionHitAtWorkspaceLocation(const QPointF &location) const
{
    return hit(outputs_, location);
}

bool ElementConnections::inputsMatchOutputsOf(const ElementConnections &other, size_t from,
                                              bool allowOccupied) const
{
    return match(inputs_, other.outputs_, from, allowOccupied);
}

bool ElementConnections::outputsMatchInputsOf(const ElementConnections &other, size_t from,
                                              bool allowOccupied) const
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
