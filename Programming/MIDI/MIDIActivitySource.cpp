#include "Programming/MIDI/MIDIActivitySource.h"

#include "Basics/TextScanner.h"
#include "Platform/PropertyLists/Values.h"
#include "Platform/TextFormat.h"

using namespace Platform;

const Class MIDIActivitySource::classObject{"MIDIActivitySource", &ActivitySource::classObject};

MIDIActivitySource::MIDIActivitySource(std::shared_ptr<VXMIDISource> source) : source_(std::move(source))
{
    observations_.observe(
        VXMIDIManager_SourcePropertyChangedNotification, [this](const Notification &change) {
            if (change.info.value(VXMIDIManager_SourceKey).value<std::shared_ptr<VXMIDISource>>() == source_)
                post(ActivitySourceChangedNotification, this);
        });
    ActivitySource::start();
}

QString MIDIActivitySource::sourceDescriptor() const
{
    return formatted("MIDI:1:%@:%@:%@", source_->manufacturer, source_->model, source_->name);
}

bool MIDIActivitySource::matchesSourceDescriptor(const QString &pattern) const
{
    TextScanner scanner(pattern);
    const auto follows = [&](const QString &field) {
        return scanner.scanLiteral(":") && scanner.vxw_stringOrWildcardMatches(field);
    };
    return scanner.scanLiteral("MIDI") && scanner.scanLiteral(":") && scanner.scanInt() == 1 &&
           follows(source_->manufacturer) && follows(source_->model) && follows(source_->name);
}

bool MIDIActivitySource::matchesAttributes(const QVariantMap &attributes) const
{
    return areEqual(attributes, source_->attributes);
}

QString MIDIActivitySource::description() const
{
    return formatted("%@ {MIDIActivitySource: s=0x%@}", ActivitySource::description(),
                     QString::number(quintptr(source_.get()), 16));
}
