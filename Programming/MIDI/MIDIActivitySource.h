#pragma once

#include "Devices/Sources/ActivitySource.h"
#include "Programming/MIDI/VXMIDI.h"

/// A MIDI source as an entry of the list of input sources. The program makes none, as it reads no MIDI
/// device.
class MIDIActivitySource : public ActivitySource
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    explicit MIDIActivitySource(std::shared_ptr<VXMIDISource> source);

    const std::shared_ptr<VXMIDISource> &source() const { return source_; }
    QString name() const override { return source_->name; }
    QString manufacturer() const override { return source_->manufacturer; }
    QString type() const override { return "MIDI"; }
    quint64 index() const override { return 0; }

    QString sourceDescriptor() const override;
    bool matchesSourceDescriptor(const QString &pattern) const override;
    bool matchesAttributes(const QVariantMap &attributes) const;
    QString description() const override;

private:
    std::shared_ptr<VXMIDISource> source_;
    Platform::Observations observations_;
};
