#pragma once

#include "Programming/Timing/TimingElement.h"

/// Turns its output ON a time after its input turned ON, and OFF with it.
class DelayElement : public TimingElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    enum CancelAction { Cancel, Continue };

    bool updateOutputValue(bool actionsEnabled) override;
    void determineInitialValue() override;
    QStringList settingsLines() const override;

protected:
    void abortTimer() override;
    bool handleTimer() override;
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    enum class State { Idle, Timing, Expired, On };

    double interval_ = 1;
    qint32 cancelAction_ = Cancel; ///< what an input does that turns OFF too early
    State state_ = State::Idle;
};
