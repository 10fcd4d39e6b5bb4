#pragma once

#include "Platform/Object.h"
#include "Programming/Wiring/SingleConnection.h"

#include <QVariant>

#include <map>
#include <set>
#include <unordered_map>

class ElementConnections;

/// All connection points of a page, and the wires between them. Documents hold the wiring as one map, from
/// the identifier of each fed input to that of its output. What lies behind a changed wire settles.
class ConnectionController : public Platform::Object
{
public:
    using Elements = std::set<const ActionElement *>;
    using Blocks = std::vector<std::shared_ptr<ActionElement>>;
    /// What is to feed an input; with null, nothing.
    struct Change {
        InputConnection *input;
        OutputConnection *output;
    };
    using Changes = std::vector<Change>;

    /// Raised whenever a wire anywhere changes. Orders of evaluation that were worked out before are void
    /// then.
    static inline quint64 wiring = 1;

    /// Whether changes settle. Off while a page is built.
    void setAutomaticallyUpdateRegisteredConnections(bool automatically) { automatically_ = automatically; }
    void registerConnections(const ElementConnections &connections);
    void unregisterConnections(const ElementConnections &connections);
    void unregisterConnection(InputConnection &input);
    void unregisterConnection(OutputConnection &output);
    /// Around every change of the places of a block's points.
    void pointsWillMove(const ElementConnections &connections);
    void pointsDidMove(const ElementConnections &connections);
    /// The page and its blocks go. Undo may keep this object longer.
    void forgetConnections();

    /// The one place where wires are made and cut, on both ends at once. Points of different types stay
    /// apart.
    void connectInput(InputConnection &input, OutputConnection *toOutput, bool withElementNotification);

    InputConnection *inputWithType(ConnectionType type, const QPointF &atWorkspaceLocation) const;
    OutputConnection *outputWithType(ConnectionType type, const QPointF &atWorkspaceLocation) const;
    std::vector<InputConnection *> emptyInputsWithType(ConnectionType type) const;
    /// The points of the blocks that would join those of others, on which they lie.
    std::vector<const SingleConnection *> pointsOnOthers(const Blocks &blocks) const;
    std::vector<InputConnection *> inputs() const;
    std::vector<OutputConnection *> outputs() const;

    QVariantMap dictRepresentation() const;
    /// Makes the wires match the map. Answers whether one changed.
    bool resolveConnectionsFromDict(const QVariantMap &map);

    // Undoable edits

    /// Answers whether a wire changed. All other edits end here.
    bool doChangeWires(const Changes &changes);
    void doResolveConnectionsFromDict(const QVariantMap &map);
    /// Moves a wire's end. Dropped on nothing or on an occupied input, the wire goes.
    bool doMoveOutputFromInput(InputConnection &input, const QPointF &toInputAtWorkspaceLocation);
    /// Wires the points of blocks that have just been put down to those of others on which they lie. A single
    /// block goes into the wire at whose end it lands, if its first input meets that, and its old one goes on
    /// without it. A key takes an input from what fed it. Several blocks take no input from others, and what
    /// is wired among them stays so.
    /// Nothing else joins points by their places, so a wire that was cut stays cut.
    void doJoinElements(const Blocks &blocks);
    void doDisconnectElements(const Elements &elements);
    /// Cuts the wires between the blocks and all others.
    void doIsolateElementConnections(const Elements &elements);
    bool canIsolateConnectionsOfElements(const Elements &elements) const;

private:
    /// A place on the page, for inputs or outputs of a type. Points meet only where places are exactly equal.
    struct Spot {
        bool isInput;
        ConnectionType type;
        double x, y;
        bool operator==(const Spot &) const = default;
    };
    struct SpotHash {
        size_t operator()(const Spot &spot) const;
    };
    using Spots = std::unordered_multimap<Spot, SingleConnection *, SpotHash>;
    static Spot spotOf(const SingleConnection &connection);
    /// In the order of their registration.
    template <class Point>
    std::vector<Point *> pointsAt(ConnectionType type, const QPointF &location) const;
    void leaveSpot(const SingleConnection &connection);

    /// The wires of a point that is put down on one of another block; none where it doesn't join that. A
    /// free block is taken as if it had left the wire in which it stands.
    Changes joint(InputConnection &input, bool isFree) const;
    Changes joint(OutputConnection &output, bool isFree) const;
    template <class Use>
    void forEachJoint(const Blocks &blocks, bool areFree, const Use &use) const;
    Changes changesTo(const QVariantMap &map) const;
    template <class Condition>
    Changes cutsWhere(const Condition &condition) const;

    // In the order of registration, which decides between points that lie on each other.
    std::map<quint64, InputConnection *> inputs_;
    std::map<quint64, OutputConnection *> outputs_;
    mutable std::optional<Spots> spots_; ///< made when a point is first sought by its place
    quint64 lastRegistration_ = 0;
    bool automatically_ = true;
};
