#pragma once

#include <QPoint>
#include <QVariantMap>

#include <optional>

class QMimeData;
class QPixmap;
class QWidget;

/// Drags that bring blocks to a page.
namespace BlockDrag
{

/// Both hold a property list: the dictionary of a new block, or copies of a page's blocks.
inline const QString newActionElementProperties = "com.halvex.uti.Gantrix.NewActionElementProperties";
inline const QString duplicatedActionElements = "com.halvex.uti.Gantrix.DuplicatedActionElements";

/// Data with a property list for each type, as in `{{newActionElementProperties, dictionary}}`.
QMimeData *dataWith(const QVariantMap &propertyListsByType);

/// Runs a drag that copies, and takes the data. The grip is the pointer's place in the picture; a page lets
/// the blocks land where the picture is. What is dragged in any other way lands centred on the pointer.
void run(QWidget *source, QMimeData *data, const QPixmap &picture, const QPoint &grip);

struct Record {
    quint64 number;
    QPoint grip;
};
/// Of the drag that `run` is running. Qt tells a drag's target neither.
std::optional<Record> current();

} // namespace BlockDrag
