#include "Editor/Transfer/BlockDrag.h"

#include "Platform/PropertyLists/PropertyList.h"

#include <QDrag>
#include <QMimeData>
#include <QPixmap>
#include <QWidget>

using namespace Platform;

namespace BlockDrag
{

static std::optional<Record> running;

QMimeData *dataWith(const QVariantMap &propertyListsByType)
{
    auto *data = new QMimeData;
    for (const auto &[type, value] : propertyListsByType.asKeyValueRange())
        if (const auto bytes = dataFromPropertyList(value))
            data->setData(type, *bytes);
    return data;
}

void run(QWidget *source, QMimeData *data, const QPixmap &picture, const QPoint &grip)
{
    static quint64 drags = 0;
    running = {++drags, grip};
    // Qt deletes it when the drag has ended.
    auto *drag = new QDrag(source->window());
    drag->setMimeData(data);
    drag->setPixmap(picture);
    drag->setHotSpot(grip);
    drag->exec(Qt::CopyAction);
    running.reset();
}

std::optional<Record> current() { return running; }

} // namespace BlockDrag
