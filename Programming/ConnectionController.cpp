#include "Programming/ConnectionController.h"

#include "Basics/CorvaneUndoManager.h"
#include "Basics/ElementIdentifier.h"
#include "Programming/ActionElement.h"

#include <QHash>

using namespace Platform;

namespace
{

/// A place on the page and a type. Points meet only where both are exactly equal.
struct Spot {
    ConnectionType type;
    double x, y;
    bool operator==(const Spot &) const = default;
};

size_t qHash(const Spot &spot, size_t seed = 0) { return qHashMulti(seed, int(spot.type), spot.x, spot.y); }

Spot spotOf(const SingleConnection &connection)
{
    const QPointF location = connection.locationInWorkspace();
    return {connection.type(), location.x(), location.y()};
}

/// The first point, in the order of the registry, that lies on the spot.
template <class Registry>
auto firstAt(const Registry &registry, const Spot &spot) -> decltype(registry.begin()->second)
{
    for (const auto &[number, connection] : registry)
        if (spotOf(*connection) == spot)
            return connection;
    return nullptr;
}

QString textOf(const SingleConnection &connection)
{
    return vxwStringWithElementIdentifier(connection.identifier());
}

} // namespace

const Setting ConnectionController::settings[] = {
    {.property = "Connections",
     .field = {&ConnectionController::connectionsProperty, &ConnectionController::changeConnectionsTo}},
};

const HolderClass ConnectionController::classObject{"ConnectionController", &PropertyHolder::classObject,
                                                    nullptr, settings};

void ConnectionController::registerConnections(const ElementConnections &connections)
{
    bool isNew = false;
    const auto add = [&](auto &registry, const auto &points) {
        for (const auto &point : points) {
            if (point->registration_)
                continue;
            point->registration_ = ++lastRegistration_;
            registry.emplace_hint(registry.end(), point->registration_, point.get());
            isNew = true;
        }
    };
    add(inputs_, connections.inputs());
    add(outputs_, connections.outputs());
    if (isNew && automatically_)
        updateConnections();
}

void ConnectionController::unregisterConnections(const ElementConnections &connections)
{
    for (const auto &input : connections.inputs())
        unregisterConnection(*input);
    for (const auto &output : connections.outputs())
        unregisterConnection(*output);
}

void ConnectionController::unregisterConnection(InputConnection &input)
{
    if (!inputs_.erase(std::exchange(input.registration_, 0)))
        return;
    if (input.outputConnection())
        connectInput(input, nullptr, false);
    ++wiring;
}

void ConnectionController::unregisterConnection(OutputConnection &output)
{
    if (!outputs_.erase(std::exchange(output.registration_, 0)))
        return;
    for (InputConnection *input : OutputConnection::Inputs(output.inputConnections()))
        connectInput(*input, nullptr, true);
    ++wiring;
}

void ConnectionController::forgetConnections()
{
    // Undo may keep single blocks longer than their page, too.
    for (const auto &[number, input] : inputs_)
        input->outputConnection_ = nullptr;
    for (const auto &[number, output] : outputs_)
        output->inputConnections_.clear();
    inputs_.clear();
    outputs_.clear();
    ++wiring;
}

void ConnectionController::connectInput(InputConnection &input, OutputConnection *toOutput,
                                        bool withElementNotification)
{
    ++wiring;
    if (OutputConnection *source = input.outputConnection()) {
        source->inputConnections_.removeOne(&input);
        input.changeOutputConnectionTo(nullptr, withElementNotification);
    }
    if (toOutput && toOutput->type() == input.type()) {
        toOutput->inputConnections_.push_back(&input);
        input.changeOutputConnectionTo(toOutput, withElementNotification);
    }
}

OutputConnection *ConnectionController::outputWithIdentifier(quint64 identifier) const
{
    for (const auto &[number, output] : outputs_)
        if (identifier && output->identifier() == identifier)
            return output;
    return nullptr;
}

InputConnection *ConnectionController::inputWithType(ConnectionType type, const QPointF &location) const
{
    return firstAt(inputs_, {type, location.x(), location.y()});
}

OutputConnection *ConnectionController::outputWithType(ConnectionType type, const QPointF &location) const
{
    return firstAt(outputs_, {type, location.x(), location.y()});
}

std::vector<InputConnection *> ConnectionController::emptyInputsWithType(ConnectionType type) const
{
    std::vector<InputConnection *> empty;
    for (const auto &[number, input] : inputs_)
        if (input->type() == type && !input->outputConnection())
            empty.push_back(input);
    return empty;
}

std::vector<InputConnection *> ConnectionController::inputs() const
{
    std::vector<InputConnection *> all;
    for (const auto &[number, input] : inputs_)
        all.push_back(input);
    return all;
}

std::vector<OutputConnection *> ConnectionController::outputs() const
{
    std::vector<OutputConnection *> all;
    for (const auto &[number, output] : outputs_)
        all.push_back(output);
    return all;
}

void ConnectionController::updateConnections()
{
    QHash<Spot, OutputConnection *> firstOutputs;
    for (const auto &[number, output] : outputs_)
        if (OutputConnection *&first = firstOutputs[spotOf(*output)]; !first)
            first = output;
    for (const auto &[number, input] : inputs_)
        if (OutputConnection *output = firstOutputs.value(spotOf(*input));
            output && output != input->outputConnection())
            connectInput(*input, output, true);
}

// The map of wires

template <class Keeps>
QVariantMap ConnectionController::mapOfWires(const Keeps &keeps) const
{
    QVariantMap map;
    for (const auto &[number, input] : inputs_)
        if (const OutputConnection *output = input->outputConnection(); output && keeps(*input, *output))
            map.insert(textOf(*input), textOf(*output));
    return map;
}

QVariantMap ConnectionController::dictRepresentation() const
{
    return mapOfWires([](const auto &, const auto &) { return true; });
}

bool ConnectionController::resolveConnectionsFromDict(const QVariantMap &map)
{
    return changeConnectionsTo(map);
}

bool ConnectionController::changeConnectionsTo(const QVariant &value)
{
    const QVariantMap map = value.toMap();
    QHash<quint64, OutputConnection *> outputs;
    for (const auto &[number, output] : outputs_)
        if (OutputConnection *&first = outputs[output->identifier()]; !first)
            first = output;

    bool changed = false;
    for (const auto &[number, input] : inputs_) {
        quint64 identifier = 0;
        if (const auto entry = map.find(textOf(*input)); entry != map.end()) {
            const auto stored = identifierValue(*entry);
            if (!stored)
                continue;
            identifier = *stored;
        }
        const OutputConnection *source = input->outputConnection();
        if (identifier == (source ? source->identifier() : 0))
            continue;
        connectInput(*input, identifier ? outputs.value(identifier) : nullptr, true);
        changed = true;
    }
    return changed;
}

// Undoable edits

void ConnectionController::applyAsEdit(const QVariantMap &map)
{
    restoreProperties({{"Connections", map}});
    CorvaneUndoManager::currentUndoManager()->clearLastTargetAndSelector();
}

void ConnectionController::doResolveConnectionsFromDict(const QVariantMap &map) { applyAsEdit(map); }

bool ConnectionController::doAssignInput(InputConnection &input, const QPointF &location,
                                         bool allowDisconnect, bool replaceExisting)
{
    const OutputConnection *output = outputWithType(input.type(), location);
    if ((!output && !allowDisconnect) || output == input.outputConnection())
        return false;
    QVariantMap map = dictRepresentation();
    if (output && replaceExisting)
        for (const InputConnection *fed : output->inputConnections())
            map.remove(textOf(*fed));
    if (output)
        map.insert(textOf(input), textOf(*output));
    else
        map.remove(textOf(input));
    applyAsEdit(map);
    return true;
}

bool ConnectionController::doAssignOutput(OutputConnection &output, const QPointF &location,
                                          bool allowDisconnect, bool replaceExisting)
{
    const InputConnection *input = inputWithType(output.type(), location);
    if ((!input && !allowDisconnect) || (input && input->outputConnection() == &output))
        return false;
    QVariantMap map = dictRepresentation();
    if (input ? replaceExisting : allowDisconnect)
        for (const InputConnection *fed : output.inputConnections())
            map.remove(textOf(*fed));
    if (input)
        map.insert(textOf(*input), textOf(output));
    applyAsEdit(map);
    return true;
}

bool ConnectionController::doMoveOutputFromInput(InputConnection &input, const QPointF &location)
{
    const OutputConnection *source = input.outputConnection();
    if (!source)
        return false;
    const InputConnection *target = inputWithType(source->type(), location);
    if (target == &input)
        return false;
    QVariantMap map = dictRepresentation();
    map.remove(textOf(input));
    if (target && !target->outputConnection())
        map.insert(textOf(*target), textOf(*source));
    applyAsEdit(map);
    return true;
}

void ConnectionController::doDisconnectElements(const Elements &elements)
{
    applyAsEdit(mapOfWires([&](const InputConnection &input, const OutputConnection &output) {
        return !elements.contains(&input.element()) && !elements.contains(&output.element());
    }));
}

void ConnectionController::doDisconnectElementInputs(const ActionElement &element)
{
    restoreProperties(
        {{"Connections", mapOfWires([&](const InputConnection &input, const OutputConnection &) {
              return &input.element() != &element;
          })}});
}

void ConnectionController::doIsolateElementConnections(const Elements &elements)
{
    applyAsEdit(mapOfWires([&](const InputConnection &input, const OutputConnection &output) {
        return elements.contains(&input.element()) == elements.contains(&output.element());
    }));
}

bool ConnectionController::canIsolateConnectionsOfElements(const Elements &elements) const
{
    return !mapOfWires([&](const InputConnection &input, const OutputConnection &output) {
                return elements.contains(&input.element()) != elements.contains(&output.element());
            }).isEmpty();
}
