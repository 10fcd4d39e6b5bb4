#pragma once

#include "Programming/MIDI/MIDIElement.h"

/// Base of the blocks that stand for MIDI messages to send. Their output repeats their input. A block has a
/// live output only once it was given other attributes than it had, and until the list of outputs changes.
class MIDIOutputElement : public MIDIElement<ActionElement>
{
public:
    static const ElementClass classObject;

    MIDIOutputElement();
    /// Those of the first open output, or else of the first in the settings; or none.
    static QVariantMap defaultOutputAttributes();

    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;
    bool updateOutputValue(bool actionsEnabled) override;
    void addExportDependencies(ExportDependencies &dependencies) const override;
    QStringList settingsLines() const override;

protected:
    /// What the block says of its message, behind the channel.
    virtual QString messageText() const { return messageName(); }
    void updateImageBuilder(ElementImageBuilder &builder) const override;
    void settingChanged(const Setting &setting) override;

    void send(VXMIDIEvent::Type type, quint32 number, qint32 value) const;
    /// Tool tips tell some values only of a block that can send them.
    QString ifLive(const QString &text) const { return output_ ? text : QString(); }
    QString ifLive(quint32 number) const { return ifLive(QString::number(number)); }
    QStringList liveOutputLines() const;

private:
    static const Setting settings[];
    VXMIDIManager::Output output_;
};

class MIDIControlOutputElement : public MIDIOutputElement
{
public:
    static const Setting settings[];

    void sendEventsWithValue(qint32 value) const;
    QStringList settingsLines() const override;

protected:
    QString messageText() const override { return VXMIDIManager::controllerName(controlNumber_); }

private:
    QVariant canCombine() const { return pairOfController(controlNumber_).has_value(); }

    quint32 controlNumber_ = 0;
    bool combineCoarseAndFine_ = false;
    qint32 offOutputValue_ = 0;
    qint32 onOutputValue_ = 0;
};
