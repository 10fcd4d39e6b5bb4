#pragma once

#include "Basics/VXMIDIAttributes.h"
#include "Platform/Notifications.h"

/// What the MIDI blocks know of the world of MIDI. No sound system stands behind it: there are no sources,
/// no outputs of other programs, and what is sent to an output of our own stays in this one.

/// Attributes as documents hold them. A dictionary without a name describes none.
QVariantMap dictionaryRepresentation(const VXMIDIAttributes &attributes);
std::optional<VXMIDIAttributes> attributesWithDictionary(const QVariantMap &dictionary);

struct VXMIDIEvent {
    enum Type {
        NoteOff = 0x80,
        NoteOn = 0x90,
        AfterTouch = 0xA0,
        ControlChange = 0xB0,
        ProgramChange = 0xC0,
        ChannelPressure = 0xD0,
        PitchWheel = 0xE0
    };
    Type type;
    quint32 channel; ///< 1 to 16
    quint32 number;  ///< of the note or the controller
    qint32 value;    ///< velocity, pressure, pitch, the program or the controller's value
    bool operator==(const VXMIDIEvent &) const = default;
};

struct VXMIDIOutput {
    VXMIDIAttributes attributes;
    std::function<void(const VXMIDIEvent &)> receiver = {};

    void sendEvent(const VXMIDIEvent &event) const
    {
        if (receiver)
            receiver(event);
    }
};

struct VXMIDISource {
    QString name;
    QString manufacturer;
    QString model;
    QVariantMap attributes; ///< as documents hold them
};

/// Tells the source, as a shared pointer.
extern const Platform::NotificationName VXMIDIManager_SourcePropertyChangedNotification;
inline const QString VXMIDIManager_SourceKey = "VXMIDIManager_SourceKey";
extern const Platform::NotificationName VXMIDIManager_OutputsDidChangeNotification;
/// Tells the output, as a shared pointer.
extern const Platform::NotificationName VXMIDIManager_OutputPropertyChangedNotification;
inline const QString VXMIDIManager_OutputKey = "VXMIDIManager_OutputKey";

class VXMIDIManager
{
public:
    using Output = std::shared_ptr<VXMIDIOutput>;

    static VXMIDIManager &sharedManager();
    /// 60 is "C4".
    static QString noteName(quint32 note);
    static QString controllerName(quint32 controller);

    const std::vector<Output> &localOutputs() const { return outputs_; }
    /// By its identifier, or without one by its name. Null when none is open, as with the update.
    Output outputWithAttributes(const VXMIDIAttributes &attributes) const;
    Output openVirtualOutputWithAttributes(const VXMIDIAttributes &attributes);
    Output updateVirtualOutputWithAttributes(const VXMIDIAttributes &attributes);
    void closeVirtualOutput(const Output &output);
    void flushManager();

private:
    std::vector<Output> outputs_;
};

/// Controllers that come in pairs, for values of 14 bits.
struct MIDIControllerPair {
    quint32 coarse;
    quint32 fine;
};
std::optional<MIDIControllerPair> pairOfController(quint32 controller);
