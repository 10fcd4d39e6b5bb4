#pragma once

#include "Basics/Localizers.h"
#include "Programming/Tree/Workspace.h"
#include "Programming/Wiring/Pass.h"

#include <QRectF>
#include <QString>
#include <QVarLengthArray>

#include <optional>
#include <utility>

class ActionElement;
class OutputConnection;

/// The numbers are part of stored programming.
enum class ConnectionType : qint8 { Binary = 0, Integer = 1, Math = 2 };

/// A value that stands for "there is none". It travels like any other and never makes a block act.
inline constexpr qint32 noValue = qint32(0x80000000);

/// A connection point as its block's class describes it.
struct ConnectionRow {
    ConnectionType type = ConnectionType::Binary;
    double x = 90; ///< from the block's left edge
    std::optional<double> y =
        {}; ///< from its top, for a point that is not in the usual row of inputs or outputs
    KnownText label = {};
    KnownText typeToolTip = {}; ///< in place of what is said of all points of the type
    KnownText usageToolTip = {};
};

/// The points in the middle of a block, which most have.
inline constexpr ConnectionRow binaryPoint{ConnectionType::Binary};
inline constexpr ConnectionRow integerPoint{ConnectionType::Integer};

/// A connection point of a block. It carries one value.
class SingleConnection
{
public:
    SingleConnection(ActionElement &element, const ConnectionRow &row, quint64 identifier)
        : element_(element), row_(&row), identifier_(identifier)
    {
    }
    SingleConnection(const SingleConnection &) = delete;
    SingleConnection &operator=(const SingleConnection &) = delete;

    ActionElement &element() const { return element_; }
    ConnectionType type() const { return row_->type; }
    quint64 identifier() const { return identifier_; }
    bool isInput() const { return identifier_ & 0x80; }

    qint32 value() const { return value_; }

    QPointF locationInElement() const;
    QPointF locationInWorkspace() const;
    QRectF boundsInElement() const;
    QRectF boundsInWorkspace() const;
    /// The block's points were described anew.
    void setRow(const ConnectionRow &row) { row_ = &row; }
    const ConnectionRow &row() const { return *row_; }

    void setIdentifier(quint64 identifier) { identifier_ = identifier; }

    /// What the point's tool tip says, as far as the user wants to see it.
    QString toolTip() const;

    /// The flash that follows a change on the page that is shown: 3 steps of rest, then 9 back to the normal
    /// look.
    static constexpr int fadeSteps = 12;
    int fadeProgress() const { return fadeProgress_; }
    /// Answers whether the fade has ended.
    bool advanceFade();
    void clearFade() { fadeProgress_ = fadeSteps; }

protected:
    void show(bool withFade);

    qint32 value_ = 0;

private:
    qint32 fadeProgress_ = fadeSteps;
    ActionElement &element_;
    const ConnectionRow *row_;
    quint64 identifier_;
    quint64 registration_ = 0; ///< its number among the points of its page, in the order in which they came
    friend class ConnectionController;
};

class InputConnection : public SingleConnection
{
public:
    using SingleConnection::SingleConnection;

    OutputConnection *outputConnection() const { return outputConnection_; }
    bool colocatedWithOutputConnection() const;
    /// Whether the value counts for the evaluation that runs: it arrived in this sweep and was not used up,
    /// or the block is evaluated anew.
    bool isFresh() const { return arrival_ == Pass::current.sweep() || Pass::current.isAnew(); }
    void useUp() { arrival_ = 0; }
    /// Whether it is ON, and has been OFF since this was last called, be it after the block's turn.
    bool useUpTurningOn() { return !std::exchange(wasOn_, value() == 1) && wasOn_; }

private:
    friend class ConnectionController;
    friend class OutputConnection;
    /// Takes the source's value; without one, 0.
    void changeOutputConnectionTo(OutputConnection *output, bool withElementNotification);

    void take(qint32 value)
    {
        value_ = value;
        wasOn_ &= value == 1;
        arrival_ = Pass::current.sweep();
    }

    OutputConnection *outputConnection_ = nullptr;
    quint64 arrival_ = 0;
    bool wasOn_ = false;
};

class OutputConnection : public SingleConnection
{
public:
    using SingleConnection::SingleConnection;

    /// Few outputs feed more than one input, so the first has its place in the object.
    using Inputs = QVarLengthArray<InputConnection *, 1>;
    const Inputs &inputConnections() const { return inputConnections_; }

    /// Sets the value here and at every input that it feeds, at once.
    void changeValueTo(qint32 value, bool withFade)
    {
        value_ = value;
        carry(value, withFade);
    }
    /// What the wires carry. That is another value than the output's own while nobody can hear its key.
    qint32 carriedValue() const { return carriedValue_; }
    /// Sets only that.
    void carry(qint32 value, bool withFade)
    {
        carriedValue_ = value;
        for (InputConnection *input : inputConnections_)
            input->take(value);
        Pass::current.outputWasSet = true;
        if (Workspace::shownPages)
            showAll(withFade);
    }

private:
    qint32 carriedValue_ = 0;
    void showAll(bool withFade);

    friend class ConnectionController;
    Inputs inputConnections_;
};
