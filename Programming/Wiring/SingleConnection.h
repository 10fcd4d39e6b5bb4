#pragma once

#include "Basics/Localizers.h"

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

/// A value is fresh in the sweep in which it arrived. Sweeps are counted, so that beginning one makes all
/// older values stale without touching them.
class Sweep
{
public:
    Sweep() : outer_(inside_ ? current : 0)
    {
        current = ++last_;
        inside_ = true;
    }
    /// A sweep may run inside another, whose fresh values are fresh again after it.
    ~Sweep()
    {
        if (outer_)
            current = outer_;
        else
            inside_ = false;
    }
    Sweep(const Sweep &) = delete;
    Sweep &operator=(const Sweep &) = delete;

    static inline quint64 current = 1;
    /// Set whenever an output gets a value. A sweep looks at it to learn where a change has ended.
    static inline bool outputWasSet = false;

private:
    static inline quint64 last_ = 1;
    static inline bool inside_ = false;
    quint64 outer_;
};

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
    /// Whether the value arrived in the running sweep and was not used up.
    bool validValue() const { return arrival_ == Sweep::current; }
    void setValidValue(bool valid) { arrival_ = valid ? Sweep::current : 0; }

    QPointF locationInElement() const;
    QPointF locationInWorkspace() const;
    QRectF boundsInElement() const;
    QRectF boundsInWorkspace() const;
    /// The block's points were described anew.
    void setRow(const ConnectionRow &row) { row_ = &row; }
    const ConnectionRow &row() const { return *row_; }

    void setIdentifier(quint64 identifier) { identifier_ = identifier; }

    /// How many pages are shown in windows. With none, no value has to be drawn.
    static inline int shownPages = 0;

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
    void take(qint32 value)
    {
        value_ = value;
        arrival_ = Sweep::current;
    }
    void show(bool withFade);

private:
    qint32 value_ = 0;
    qint32 fadeProgress_ = fadeSteps;
    quint64 arrival_ = 0;
    ActionElement &element_;
    const ConnectionRow *row_;
    quint64 identifier_;
    quint64 registration_ = 0; ///< its number among the points of its page, in the order in which they came
    friend class ConnectionController;
    friend class OutputConnection;
};

class InputConnection : public SingleConnection
{
public:
    using SingleConnection::SingleConnection;

    OutputConnection *outputConnection() const { return outputConnection_; }
    bool colocatedWithOutputConnection() const;
    /// If its wire has changed since it was last asked, makes the value that this brought fresh in the
    /// running sweep.
    void refreshIfRewired()
    {
        if (std::exchange(rewired_, false))
            setValidValue(true);
    }

private:
    friend class ConnectionController;
    /// Takes the source's value; without one, 0.
    void changeOutputConnectionTo(OutputConnection *output, bool withElementNotification);

    OutputConnection *outputConnection_ = nullptr;
    bool rewired_ = false;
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
        take(value);
        for (InputConnection *input : inputConnections_)
            input->take(value);
        Sweep::outputWasSet = true;
        if (shownPages)
            showAll(withFade);
    }

private:
    void showAll(bool withFade);

    friend class ConnectionController;
    Inputs inputConnections_;
};
