#include "Editor/Transfer/BlockTransfer.h"

#include "Editor/Transfer/BlockDrag.h"
#include "Editor/Transfer/CheckedReader.h"
#include "Programming/Output/LaunchServiceElement.h"
#include "Programming/Page/ElementPage.h"

#include <QMimeData>
#include <QUrl>

using namespace Platform;

namespace
{

const QString duplicatedElementKey = "PageBackgroundDuplicatedElementKey";
const QString duplicationOffsetKey = "PageBackgroundDuplicationOffset";
using Offset = std::array<double, 2>;

bool isOffset(const QVariant &value)
{
    const QByteArray bytes = value.toByteArray();
    Offset offset;
    if (!isData(value) || bytes.size() != sizeof offset)
        return false;
    std::memcpy(&offset, bytes.constData(), sizeof offset);
    return std::ranges::all_of(offset, CheckedReader::isPlausible);
}

QVariantMap pageFormOf(const Blocks &blocks)
{
    return blocks.front()->page()->dictRepresentationContainingChildren(blocks);
}

/// Other programs and text fields get the names.
QMimeData *withTextAndPicture(QMimeData *data, const Blocks &blocks, const QImage &picture)
{
    QStringList names;
    for (const auto &block : blocks)
        names << block->elementUserVisibleType();
    data->setText(names.join('\n'));
    data->setImageData(picture);
    return data;
}

} // namespace

IncomingBlocks IncomingBlocks::newBlock(const QVariantMap &dictionary)
{
    IncomingBlocks incoming;
    // Each use of a dictionary makes another block.
    QVariantMap settings = CheckedReader::soundElements({dictionary}).value(0).toMap();
    settings.remove("Identifier");
    if (const auto block = ActionElement::actionElementWithDictionary(settings))
        incoming.blocks_ = {block};
    return incoming;
}

IncomingBlocks IncomingBlocks::copies(const QVariantMap &pageForm)
{
    IncomingBlocks incoming;
    incoming.scratchPage_ = std::make_shared<ElementPage>();
    incoming.scratchPage_->buildChildren(CheckedReader::soundElements({pageForm}).value(0).toMap());
    incoming.scratchPage_->hierarchyDidChange();
    incoming.blocks_ = incoming.scratchPage_->elements();
    return incoming;
}

IncomingBlocks IncomingBlocks::fromClipboard(const QMimeData &data)
{
    if (!data.hasFormat(ActionElementsArchivedElementPboardType))
        return {};
    return copies(CheckedReader::dictionaryIn(data, ActionElementsArchivedElementPboardType));
}

IncomingBlocks IncomingBlocks::fromDrag(const QMimeData &data)
{
    if (data.hasFormat(BlockDrag::newActionElementProperties))
        return newBlock(CheckedReader::dictionaryIn(data, BlockDrag::newActionElementProperties));
    if (data.hasFormat(BlockDrag::duplicatedActionElements)) {
        const QVariantMap duplicated = CheckedReader::dictionaryIn(data, BlockDrag::duplicatedActionElements);
        return isOffset(duplicated[duplicationOffsetKey]) ? copies(duplicated[duplicatedElementKey].toMap())
                                                          : IncomingBlocks();
    }
    const QUrl address = data.urls().value(0);
    return newBlock(address.isLocalFile() ? FinderElement::defaultDictionaryWithPath(address.toLocalFile())
                                          : URLElement::defaultDictionaryWithURL(address));
}

void IncomingBlocks::moveTo(const QPointF &place) const
{
    const QPointF from = location();
    for (const auto &block : blocks_)
        block->moveToWorkspaceLocation(place + (block->locationInWorkspace() - from));
}

QMimeData *clipboardDataFor(const Blocks &blocks, const QImage &picture)
{
    if (blocks.empty()) {
        auto *data = new QMimeData;
        data->setImageData(picture);
        return data;
    }
    return withTextAndPicture(
        BlockDrag::dataWith({{ActionElementsArchivedElementPboardType, pageFormOf(blocks)}}), blocks,
        picture);
}

QMimeData *duplicationDataFor(const Blocks &blocks, const QImage &picture)
{
    const QPointF distance =
        blocks.front()->elementBounds(true).topLeft() - boundsOfChildren(blocks).topLeft();
    const Offset offset{distance.x(), distance.y()};
    const QVariantMap duplicated{
        {duplicatedElementKey, pageFormOf(blocks)},
        {duplicationOffsetKey, QByteArray(reinterpret_cast<const char *>(&offset), sizeof offset)}};
    return withTextAndPicture(BlockDrag::dataWith({{BlockDrag::duplicatedActionElements, duplicated}}),
                              blocks, picture);
}
