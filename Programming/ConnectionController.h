#pragma once

#include "Basics/PropertyHolder.h"
#include "Programming/SingleConnection.h"

#include <map>
#include <set>

class ElementConnections;

/// All connection points of a page, and the wires between them. The wiring as a whole is one property,
/// "Connections": from the identifier of each fed input to that of its output. Every edit of it is an
/// undoable replacement of the map.
class ConnectionController : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    using Elements = std::set<const ActionElement *>;

    /// Raised whenever a wire anywhere changes. Orders of evaluation that were worked out before are void
    /// then.
    static inline quint64 wiring = 1;

    /// Whether registering a point wires it to what it lies on. Off while a page is built.
    void setAutomaticallyUpdateRegisteredConnections(bool automatically) { automatically_ = automatically; }
    void registerConnections(const ElementConnections &connections);
    void unregisterConnections(const ElementConnections &connections);
    void unregisterConnection(InputConnection &input);
    void unregisterConnection(OutputConnection &output);
    /// The page and its blocks go. Undo may keep this object longer.
    void forgetConnections();

    /// The one place where wires are made and cut, on both ends at once. Points of different types stay
    /// apart.
    void connectInput(InputConnection &input, OutputConnection *toOutput, bool withElementNotification);

    OutputConnection *outputWithIdentifier(quint64 identifier) const;
    InputConnection *inputWithType(ConnectionType type, const QPointF &atWorkspaceLocation) const;
    OutputConnection *outputWithType(ConnectionType type, const QPointF &atWorkspaceLocation) const;
    std::vector<InputConnection *> emptyInputsWithType(ConnectionType type) const;
    std::vector<InputConnection *> inputs() const;
    std::vector<OutputConnection *> outputs() const;

    /// Wires every input to the output that it lies on. Cuts nothing.
    void updateConnections();

    QVariantMap dictRepresentation() const override;
    /// Makes the wires match the map. Answers whether one changed.
    bool resolveConnectionsFromDict(const QVariantMap &map);

    // Undoable edits

    void doResolveConnectionsFromDict(const QVariantMap &map);
    bool doAssignInput(InputConnection &input, const QPointF &toOutputAtWorkspaceLocation,
                       bool allowDisconnect, bool replaceExisting);
    bool doAssignOutput(OutputConnection &output, const QPointF &toInputAtWorkspaceLocation,
                        bool allowDisconnect, bool replaceExisting);
    /// Moves a wire's end. Dropped on nothing or on an occupied input, the wire goes.
    bool doMoveOutputFromInput(InputConnection &input, const QPointF &toInputAtWorkspaceLocation);
    void doDisconnectElements(const Elements &elements);
    /// A wiring edit that directly follows becomes part of the same undo step.
    void doDisconnectElementInputs(const ActionElement &element);
    /// Cuts the wires between the blocks and all others.
    void doIsolateElementConnections(const Elements &elements);
    bool canIsolateConnectionsOfElements(const Elements &elements) const;

private:
    static const Setting settings[];
    QVariant connectionsProperty() const { return dictRepresentation(); }
    bool changeConnectionsTo(const QVariant &map);
    template <class Keeps>
    QVariantMap mapOfWires(const Keeps &keeps) const;
    void applyAsEdit(const QVariantMap &map);

    // In the order of registration, which decides between points that lie on each other.
    std::map<quint64, InputConnection *> inputs_;
    std::map<quint64, OutputConnection *> outputs_;
    quint64 lastRegistration_ = 0;
    bool automatically_ = true;
};
