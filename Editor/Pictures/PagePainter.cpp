#include "Editor/Pictures/PagePainter.h"

#include "Basics/CorvanePrefs.h"
#include "Editor/Pictures/BlockImages.h"
#include "Editor/Pictures/NoteBox.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"
#include "Programming/Page/ElementPage.h"

#include <QPainter>

#include <cmath>

namespace
{

/// How far glows and long numbers reach beyond a block.
constexpr QMarginsF aroundBlock(32, 16, 32, 16);
constexpr QMarginsF aroundWire(3, 3, 3, 3);

QLineF wireTo(const InputConnection &input)
{
    return {input.outputConnection()->locationInWorkspace(), input.locationInWorkspace()};
}

QRectF areaOf(const QLineF &wire) { return QRectF(wire.p1(), wire.p2()).normalized() + aroundWire; }

void strokeWire(QPainter &painter, const QLineF &line, const QColor &color, qreal scale = 1)
{
    for (const auto &[ink, width] : {std::pair(QColor(51, 51, 51, 204), 4), std::pair(color, 2)}) {
        painter.setPen(QPen(ink, width * scale, Qt::SolidLine, Qt::FlatCap));
        painter.drawLine(line);
    }
}

/// Qt shares every smooth stroke out among threads, and waits for them far longer than the stroke takes. So
/// wires are put together from short pieces, which all wires of a slope share. Here x runs along the wire,
/// and all is in whole pixels: pieces that ended within one would leave gaps.
void drawWireInPieces(QPainter &painter, qreal scale, const QLineF &wire, const QColor &color,
                      const QRectF &visible)
{
    constexpr int slopes = 256, phases = 4;
    const double length = std::round(32 * scale), margin = std::ceil(3 * scale);
    const QTransform toPixels = painter.deviceTransform();
    const QLineF line = toPixels.map(wire);
    const QRectF area = toPixels.mapRect(visible);
    const bool isSteep = std::abs(line.dy()) > std::abs(line.dx());
    const auto turned = [&](const QPointF &point) { return isSteep ? point.transposed() : point; };
    const QPointF from = turned(line.p1()), to = turned(line.p2());
    const double slope = (to.y() - from.y()) / (to.x() - from.x());
    const int slopeIndex = qRound(slope * slopes);
    const double rise = length * slopeIndex / slopes;
    const double top = std::floor(std::min(0.0, rise)) - margin;
    const double breadth = std::ceil(std::abs(rise)) + 2 * margin + 1;
    const auto sizeOf = [&](double along) {
        return isSteep ? QSizeF(breadth, along) : QSizeF(along, breadth);
    };

    painter.save();
    painter.setWorldTransform(toPixels.inverted() * painter.worldTransform());
    QImage pieces[phases];
    const double start = std::round(std::min(from.x(), to.x())), end = std::round(std::max(from.x(), to.x()));
    const double unseen = std::max(0.0, std::floor((turned(area.topLeft()).x() - start) / length));
    const double count = std::ceil((std::min(end, turned(area.bottomRight()).x()) - start) / length) - unseen;
    for (int i = 0; i < count; ++i) {
        const double x = start + (unseen + i) * length;
        const double y = std::round((from.y() + slope * (x - from.x())) * phases) / phases;
        const QRectF place(turned({x, std::floor(y) + top}), sizeOf(std::min(length, end - x)));
        if (!area.intersects(place))
            continue;
        const double phase = y - std::floor(y);
        QImage &piece = pieces[int(phase * phases)];
        if (piece.isNull())
            piece = Drawing::cached(
                QString::asprintf("wire %x %d %d %d", color.rgb(), isSteep, slopeIndex, int(phase * phases)),
                scale, [&] {
                    return Drawing::picture(sizeOf(length), 1, [&](QPainter &piecePainter) {
                        strokeWire(piecePainter,
                                   {turned({-length, phase - top - rise}),
                                    turned({2 * length, phase - top + 2 * rise})},
                                   color, scale);
                    });
                });
        painter.drawImage(place, piece, QRectF(QPointF(), place.size()));
    }
    painter.restore();
}

QColor canvasColor(const AppearanceColor &setting, const char *nameInLook)
{
    const bool isChosen = !setting.color().vxw_isEqualToColor(setting.defaultColor());
    return isChosen ? Drawing::colorOf(setting.color()) : Look::color(nameInLook);
}

} // namespace

PagePainter::PagePainter(QPainter &painter, qreal scale, const Blocks &blocks, const QRectF &area,
                         const Options &options)
    : painter_(painter), scale_(scale), blocks_(blocks), area_(area), options_(options), values_(scale)
{
    const QRectF reach = area + aroundBlock;
    for (const auto &block : blocks) {
        if (reach.intersects(block->elementBounds(false) | noteBoundsOf(*block)))
            near_.push_back(block.get());
        if (!options.drawSingleEndedConnections)
            painted_ << block.get();
    }
    std::ranges::stable_sort(near_, [](auto *one, auto *other) { return other->isDrawnAfter(*one); });
    painter.setRenderHint(QPainter::Antialiasing);
}

void PagePainter::drawElements()
{
    drawNotes();
    drawBodies();
    drawWires();
    drawValues();
    drawLooseWire();
}

void PagePainter::drawNotes()
{
    std::vector<NoteBox> boxes;
    for (const ActionElement *block : near_)
        if (const ElementNote *note = block->shownNote())
            boxes.emplace_back(*note);
    for (const NoteBox &box : boxes)
        box.drawLeader(painter_);
    for (const NoteBox &box : boxes)
        box.drawNote(painter_);
}

void PagePainter::drawBodies()
{
    const auto isHighlighted = [&](auto *block) {
        return options_.includeSelectionHighlight && block->isSelected();
    };
    const QPointF glowMargin(BlockImages::glowMargin, BlockImages::glowMargin);
    for (const ActionElement *block : near_)
        if (isHighlighted(block))
            painter_.drawImage(
                block->elementBounds(false).topLeft() - glowMargin,
                BlockImages::selectionGlowImage(block->imageBuilder(), options_.isActive, scale_));
    for (const ActionElement *block : near_) {
        const QPointF corner = block->elementBounds(false).topLeft();
        painter_.setOpacity(isHighlighted(block) ? 0.7 : 1);
        painter_.drawImage(
            corner, BlockImages::compositeImage(BlockImages::faceOf(*block), isHighlighted(block), scale_));
        painter_.setOpacity(1);
        BlockImages::drawModifierStatus(painter_, *block, corner, scale_);
    }
}

bool PagePainter::showsWireTo(const InputConnection &input) const
{
    const OutputConnection *source = input.outputConnection();
    return source && !input.colocatedWithOutputConnection() &&
           !(options_.looseWire && options_.looseWire->pulledFrom == &input) &&
           (options_.drawSingleEndedConnections || painted_.contains(&source->element()));
}

void PagePainter::drawWires()
{
    const auto draw = [&](const InputConnection &input) {
        if (showsWireTo(input))
            drawWire(wireTo(input), input.type() == ConnectionType::Binary ? 0x66986E : 0x6B8AA0);
    };
    for (const auto &block : blocks_)
        for (const auto &input : block->connections().inputs())
            draw(*input);

    // Wires that lead out of a part of a page.
    const auto page = blocks_.empty() ? nullptr : blocks_.front()->page();
    if (!options_.drawSingleEndedConnections || !page || page->children().size() == blocks_.size())
        return;
    QSet<const ActionElement *> inside;
    for (const auto &block : blocks_)
        inside << block.get();
    for (const auto &block : blocks_)
        for (const auto &output : block->connections().outputs())
            for (const InputConnection *input : output->inputConnections())
                if (!inside.contains(&input->element()))
                    draw(*input);
}

void PagePainter::drawWire(const QLineF &line, const QColor &color)
{
    if ((std::abs(line.dx()) < 0.5 && std::abs(line.dy()) < 0.5) || !area_.intersects(areaOf(line)))
        return;
    scale_ < 1 ? strokeWire(painter_, line, color) : drawWireInPieces(painter_, scale_, line, color, area_);
}

void PagePainter::drawValues()
{
    for (const ActionElement *block : near_)
        for (const auto &input : block->connections().inputs())
            if (showsWireTo(*input))
                drawValue(*input);
    for (const ActionElement *block : near_)
        for (const auto &output : block->connections().outputs())
            drawValue(*output);
}

void PagePainter::drawValue(const SingleConnection &point)
{
    values_.draw(painter_, point.locationInWorkspace(), valueIconFor(point.type()), point.value(),
                 point.fadeProgress());
}

void PagePainter::drawLooseWire()
{
    if (!options_.looseWire)
        return;
    const OutputConnection &output = *options_.looseWire->output;
    const QPointF end = options_.looseWire->end;
    if (end == output.locationInWorkspace())
        return;
    drawWire({output.locationInWorkspace(), end},
             output.type() == ConnectionType::Binary ? 0x6E7C52 : 0x50697D);
    drawValue(output);
    values_.draw(painter_, end, valueIconFor(output.type()), output.carriedValue());
}

QColor PagePainter::backgroundColor(bool isEnabled)
{
    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    QColor ground =
        isEnabled
            ? canvasColor(prefs.workspaceEnabledBackgroundColor, "BuildingBlockGrid/EnabledBackground")
            : canvasColor(prefs.workspaceDisabledBackgroundColor, "BuildingBlockGrid/DisabledBackground");
    ground.setAlpha(255);
    return ground;
}

void PagePainter::drawBackground(QPainter &painter, const QRect &area, bool isEnabled,
                                 std::optional<bool> showsGrid)
{
    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    const QColor ground = backgroundColor(isEnabled);
    painter.fillRect(area, ground);
    if (!showsGrid.value_or(prefs.workspaceVisibleGrid))
        return;

    // A line fills the last point of its cell.
    QColor upright = ground;
    const auto drawLines = [&](QColor color, int cells) {
        color.setAlphaF(color.alphaF() * (isEnabled ? 1 : 0.65f));
        // Mixed here, since Qt would hand tall translucent fills to its threads too.
        const auto mixed = [&](int under, int over) {
            return qRound(std::lerp(under, over, color.alphaF()));
        };
        upright = QColor(mixed(upright.red(), color.red()), mixed(upright.green(), color.green()),
                         mixed(upright.blue(), color.blue()));
        const auto forEachLine = [&](double spacing, int from, int to, const auto &draw) {
            spacing = std::max(spacing, 2.0) * cells;
            for (double k = std::ceil(from / spacing); k * spacing - 1 <= to + 1; ++k)
                draw(qRound(k * spacing) - 1);
        };
        forEachLine(prefs.workspaceHorizGrid, area.left(), area.right(),
                    [&](int x) { painter.fillRect(x, area.top(), 1, area.height(), upright); });
        forEachLine(prefs.workspaceVertGrid, area.top(), area.bottom(),
                    [&](int y) { painter.fillRect(area.left(), y, area.width(), 1, color); });
    };
    drawLines(canvasColor(prefs.workspaceMinorGridColor, "BuildingBlockGrid/MinorGridline"), 1);
    drawLines(canvasColor(prefs.workspaceMajorGridColor, "BuildingBlockGrid/MajorGridline"), 10);
}

QRectF boundsOfChildren(const Blocks &blocks)
{
    QRectF bounds;
    for (const auto &block : blocks)
        bounds |= block->elementBounds(true) | noteBoundsOf(*block);
    return bounds;
}

QRectF areaDrawnFor(const ActionElement &block)
{
    QRectF area = (block.elementBounds(false) + aroundBlock) | noteBoundsOf(block);
    // A value at a wire's other end shows only while the two points lie apart.
    const auto add = [&](const InputConnection &input) {
        area |= areaOf(wireTo(input)) | areaDrawnFor(input);
    };
    for (const auto &input : block.connections().inputs())
        if (input->outputConnection())
            add(*input);
    for (const auto &output : block.connections().outputs())
        for (const InputConnection *input : output->inputConnections())
            add(*input);
    return area;
}

QRectF areaDrawnFor(const SingleConnection &point)
{
    const double beyond = point.type() == ConnectionType::Binary ? 4 : 18;
    return point.boundsInWorkspace().adjusted(-beyond, -3, beyond, 3);
}
