#include "Devices/Sources/ActivitySource.h"

#include "Platform/TextFormat.h"

using namespace Platform;

const Class ActivitySource::classObject{"ActivitySource", &Object::classObject};
const NotificationName ActivitySourceChangedNotification{"ActivitySourceChangedNotification"};

QString ActivitySource::userVisibleName() const
{
    const QString text = formatted("%@ %C %@ (%@)", name(), 0x2014, manufacturer(), type());
    return index() ? text + formatted(" #%lu", index()) : text;
}

int ActivitySource::compareSourceName(const ActivitySource &other) const
{
    for (const auto text : {&ActivitySource::name, &ActivitySource::manufacturer, &ActivitySource::type})
        if (const int order = (this->*text)().compare((other.*text)(), Qt::CaseInsensitive))
            return order;
    return index() < other.index() ? -1 : index() > other.index();
}

QString ActivitySource::description() const
{
    return formatted("%@ {ActivitySource: n=%@ m=%@ t=%@ i=%lu a=%lu}", Object::description(), name(),
                     manufacturer(), type(), index(), active_);
}
