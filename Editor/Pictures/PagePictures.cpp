#include "Editor/Pictures/PagePictures.h"

#include "Editor/Pictures/BlockImages.h"
#include "Kit/Drawing.h"
#include "Programming/Page/ElementPage.h"

#include <QPainter>

#include <cmath>

namespace
{

/// The area of the page, with so many pixels to its points.
QImage imageOfArea(const Blocks &blocks, const QRectF &area, double scale,
                   const PagePainter::Options &options)
{
    // Small pictures are made of small blocks, of which there are only a few sizes.
    const double scaleOfBlocks = scale >= 1 ? scale : std::max(0.125, std::exp2(std::ceil(std::log2(scale))));
    return Drawing::picture(area.size(), scale, [&](QPainter &painter) {
        painter.translate(-area.topLeft());
        PagePainter(painter, scaleOfBlocks, blocks, area, options).drawElements();
    });
}

} // namespace

QPixmap blockPicture(const ElementImageBuilder &face, qreal scale)
{
    const ValueIcon icon =
        valueIconFor(face.outputs.empty() ? ConnectionType::Binary : face.outputs.front().type);
    const QSize iconSize = face.outputs.empty() ? QSize(0, 0) : valueIconSize(icon);
    const int height = (face.inputs.empty() ? BlockImages::bodyHeight : BlockImages::heightWithInputs) +
                       iconSize.height() / 2 + 1;
    return QPixmap::fromImage(
        Drawing::picture(QSizeF(BlockImages::width, height), scale, [&](QPainter &painter) {
            painter.drawImage(QPointF(), BlockImages::compositeImage(face, false, scale));
            if (!face.outputs.empty())
                painter.drawImage(
                    QPoint((BlockImages::width - iconSize.width()) / 2, height - iconSize.height()),
                    idleImage(icon, scale));
        }));
}

QPixmap blockPicture(const QVariantMap &dictionary, qreal scale)
{
    const auto block = ActionElement::actionElementWithDictionary(dictionary);
    if (!block)
        return {};
    QPixmap picture = blockPicture(BlockImages::faceOf(*block), scale);
    QPainter painter(&picture);
    BlockImages::drawModifierStatus(painter, *block, {}, scale);
    return picture;
}

QPixmap dragPicture(const QPixmap &picture, double opacity)
{
    return QPixmap::fromImage(
        Drawing::picture(picture.deviceIndependentSize(), picture.devicePixelRatio(), [&](QPainter &painter) {
            painter.setOpacity(opacity);
            painter.drawPixmap(QPointF(), picture);
        }));
}

QPixmap pagePreview(const ElementPage &page, const QSize &size, qreal scale)
{
    if (page.children().empty() || size.isEmpty())
        return {};
    constexpr double leastWidth = 512;
    const QSizeF extent = page.size();
    const double shrink =
        std::max(std::max(extent.width(), leastWidth) / size.width(), extent.height() / size.height());
    const QImage image = imageOfArea(page.elements(), {QPointF(), QSizeF(size) * shrink}, scale / shrink, {});
    return QPixmap::fromImage(Drawing::picture(size, scale, [&](QPainter &painter) {
        painter.setOpacity(0.8);
        painter.drawImage(QRectF(QPointF(), size), image, QRectF(QPointF(), QSizeF(size) * scale));
    }));
}

QImage imageOfChildren(const Blocks &blocks, qreal scale, const PagePainter::Options &options)
{
    constexpr double mostPixels = 2048;
    constexpr double glow = BlockImages::glowMargin;
    QRectF area = boundsOfChildren(blocks);
    if (area.isEmpty())
        return {};
    if (options.includeSelectionHighlight)
        area.adjust(-glow, -glow, glow, glow);
    return imageOfArea(blocks, area, std::min(scale, mostPixels / std::max(area.width(), area.height())),
                       options);
}
