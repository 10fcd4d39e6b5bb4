#include "Editor/Pictures/NoteBox.h"

#include "Editor/Pictures/BlockImages.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"
#include "Programming/Notes/ElementNote.h"
#include "Programming/Page/ActionElement.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QCache>
#include <QPainter>
#include <QPainterPath>
#include <QTextCursor>
#include <QTextDocument>

#include <cmath>

namespace
{

constexpr double margin = 6;
constexpr QMarginsF margins(margin, margin, margin, margin);

/// Laying out megabytes takes seconds, at each repaint too, and no screen shows that much.
AttributedText shownPartOf(const AttributedText &text)
{
    qsizetype room = 20'000;
    AttributedText shown;
    for (const auto &[string, style] : text.runs()) {
        shown.append(string.size() > room ? string.first(room) + u'…' : string, style);
        if ((room -= string.size()) < 0)
            break;
    }
    return shown;
}

/// Wraps a long line so that the box gets about six times as wide as high.
std::shared_ptr<QTextDocument> laidOut(const AttributedText &text, const QSizeF &maximum)
{
    auto document = std::make_shared<QTextDocument>();
    document->setDocumentMargin(0);
    document->setUndoRedoEnabled(false);
    QTextOption option;
    option.setWrapMode(QTextOption::WordWrap);
    document->setDefaultTextOption(option);
    NoteBox::fill(*document, shownPartOf(text));

    double width = std::ceil(document->size().width());
    if (const double ratio = width / document->size().height(); ratio >= 8)
        width = std::ceil(width / std::ceil(std::sqrt(ratio / 6)));
    if (maximum.width() > 0)
        width = std::min(width, maximum.width() - 2 * margin);
    document->setTextWidth(width);
    if (maximum.width() > 0 && maximum.height() > 0 &&
        document->size().height() + 2 * margin > maximum.height())
        document->setTextWidth(maximum.width() - 2 * margin);
    // Words are never broken, so the longest may be wider than what was asked for.
    document->setTextWidth(std::ceil(document->idealWidth()));
    return document;
}

std::shared_ptr<QTextDocument> keptLayoutOf(const ElementNote &note)
{
    struct Layouts {
        QCache<quint64, std::shared_ptr<QTextDocument>> documents{4096};
        Platform::Observations observations;
    };
    // Never destroyed: fonts can't outlive the application object.
    static Layouts &layouts = *[] {
        auto *made = new Layouts;
        made->observations.observe(Look::Changed, [made](const auto &) { made->documents.clear(); });
        return made;
    }();
    if (!layouts.documents.contains(note.textVersion()))
        layouts.documents.insert(note.textVersion(), new auto(laidOut(note.attributedText(), {0, 0})));
    return *layouts.documents[note.textVersion()];
}

QColor withBrightness(const QColor &color, float brightness)
{
    return QColor::fromHsvF(color.hsvHueF(), color.hsvSaturationF(), brightness, color.alphaF());
}
QColor lighter(const QColor &color, float share = 0.75f)
{
    return withBrightness(color, color.valueF() + (1 - color.valueF()) * share);
}
QColor darker(const QColor &color) { return withBrightness(color, color.valueF() / 2); }

QPointF closestPoint(const std::vector<QPointF> &points, const QPointF &to)
{
    return std::ranges::min(points, {}, [&](const QPointF &point) { return QLineF(point, to).length(); });
}

/// Qt waits for its threads at every smooth stroke, so what is small enough is painted once and kept. The key
/// says what the area shows, wherever it lies.
void drawKept(QPainter &painter, const QRectF &area, const QString &key,
              const std::function<void(QPainter &)> &paint)
{
    constexpr double mostPoints = 500 * 500;
    const qreal scale = painter.deviceTransform().m11();
    if (scale < 1 || area.width() * area.height() > mostPoints)
        return paint(painter);
    const auto make = [&] {
        return Drawing::picture(area.size(), scale, [&](QPainter &inPicture) {
            inPicture.translate(-area.topLeft());
            paint(inPicture);
        });
    };
    painter.drawImage(
        area.topLeft(),
        Drawing::cached(key + QString::asprintf(" %g %g", area.width(), area.height()), scale, make));
}

} // namespace

NoteBox::NoteBox(const ElementNote &note, const QSizeF &maximumNoteSize)
    : note_(note),
      document_(maximumNoteSize.isNull() ? keptLayoutOf(note)
                                         : laidOut(note.attributedText(), maximumNoteSize))
{
    double height = std::ceil(document_->size().height());
    if (maximumNoteSize.height() > 0)
        height = std::min(height, maximumNoteSize.height() - 2 * margin);
    const QPointF topLeft = note.locationInWorkspace() + QPointF(margin, -std::floor(height / 2));
    bounds_ = QRectF(topLeft, QSizeF(document_->textWidth(), height)) + margins;
}

void NoteBox::drawNote(QPainter &painter) const
{
    const QColor color = backgroundColor();
    const auto inset = [&](double by) { return bounds_.adjusted(by, by, -by, -by); };
    const QString key = QString("note %1 %2").arg(note_.textVersion()).arg(color.rgba());
    drawKept(painter, bounds_, key, [&](QPainter &box) {
        box.save();
        box.fillRect(inset(2), color);
        box.setBrush(Qt::NoBrush);
        for (const auto &[by, rim] : {std::pair(1.5, lighter(color)), std::pair(0.5, darker(color))}) {
            box.setPen(QPen(rim, 1, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            box.drawRect(inset(by));
        }
        box.setClipRect(inset(2), Qt::IntersectClip);
        box.translate(inset(margin).topLeft());
        QAbstractTextDocumentLayout::PaintContext context;
        context.palette.setColor(QPalette::Text, Look::text(100));
        document_->documentLayout()->draw(&box, context);
        box.restore();
    });
}

void NoteBox::drawLeader(QPainter &painter) const
{
    const auto block = note_.element();
    if (!block || !note_.drawLeader())
        return;
    const QPointF location = block->locationInWorkspace();
    const double y = location.y() + (block->connections().inputCount() ? 19 : 14);
    const QPointF from = closestPoint(
        {{location.x() + 14, y}, {location.x() + 90, y}, {location.x() + 166, y}}, bounds_.center());

    const double width = bounds_.width(), height = bounds_.height();
    const double left = std::floor(0.1 * width), center = std::round(width / 2),
                 right = std::ceil(0.9 * width);
    const double top = std::floor(0.1 * height), middle = std::round(height / 2),
                 bottom = std::ceil(0.9 * height);
    const QPointF to = bounds_.topLeft() + closestPoint({{left, middle},
                                                         {left, top},
                                                         {center, top},
                                                         {right, top},
                                                         {right, middle},
                                                         {right, bottom},
                                                         {center, bottom},
                                                         {left, bottom}},
                                                        from - bounds_.topLeft());

    const QColor color = backgroundColor();
    const QPointF start = from - bounds_.topLeft(), end = to - bounds_.topLeft();
    const QString key = QString::asprintf("leader %x %g %g %g %g %g %g", color.rgba(), start.x(), start.y(),
                                          end.x(), end.y(), width, height);
    const QRectF area = QRectF(from, to).normalized().adjusted(-3, -3, 3, 3);
    drawKept(painter, area, key, [&](QPainter &leader) {
        // The box lets through what lies under it.
        QPainterPath outside;
        outside.addRect(area | bounds_);
        outside.addRect(bounds_);
        leader.save();
        leader.setClipPath(outside, Qt::IntersectClip);
        for (const QPen &pen : {QPen(lighter(color), 4), QPen(darker(color), 2)}) {
            leader.setPen(pen);
            leader.drawLine(from, to);
        }
        leader.restore();
    });
}

QColor NoteBox::backgroundColor() const
{
    const auto custom = note_.customBackgroundColor();
    return custom && custom->rgba() ? Drawing::colorOf(*custom)
                                    : defaultBackgroundColor(note_.element().get());
}

QColor NoteBox::defaultBackgroundColor(const ActionElement *block)
{
    QColor color = QColor::fromHsvF(0.27f, 0, 0.55f);
    if (block) {
        const auto [start, end] = BlockImages::colorsOf(block->classOf().colors());
        color = lighter(QColor((start.red() + end.red()) / 2, (start.green() + end.green()) / 2,
                               (start.blue() + end.blue()) / 2),
                        0.25f);
    }
    color.setAlphaF(float(ElementNote::defaultBackgroundAlpha()));
    return color;
}

/// A desktop's "Sans Serif" is another name of the family that it stands for, and font dialogs find nothing
/// bold under it.
static QString trueFamily(const QString &name)
{
    return QFontInfo(name.isEmpty() ? QApplication::font() : QFont(name)).family();
}

QFont NoteBox::fontToChoose(const TextStyle &style)
{
    QFont font(trueFamily(style.fontName));
    font.setPointSizeF(style.fontSize);
    font.setBold(style.bold);
    font.setItalic(style.italic);
    font.setUnderline(style.underlined);
    font.setStrikeOut(style.struckOut);
    return font;
}

void NoteBox::takeChosenFont(TextStyle &style, const QFont &chosen)
{
    style.fontName = chosen.family() == trueFamily({}) ? QString() : chosen.family();
    style.setFontSize(chosen.pointSizeF());
    style.bold = chosen.bold();
    style.italic = chosen.italic();
    style.underlined = chosen.underline();
    style.struckOut = chosen.strikeOut();
}

void NoteBox::fill(QTextDocument &document, const AttributedText &text)
{
    // In the order of TextAlignment. Only the last follows the direction of the writing.
    static constexpr Qt::Alignment alignments[] = {Qt::AlignLeft | Qt::AlignAbsolute,
                                                   Qt::AlignRight | Qt::AlignAbsolute, Qt::AlignHCenter,
                                                   Qt::AlignJustify, Qt::AlignLeading};
    QTextCursor cursor(&document);
    cursor.beginEditBlock();
    for (const auto &[string, style] : text.runs()) {
        QFont font = fontToChoose(style);
        font.setPixelSize(qRound(style.fontSize));
        QTextCharFormat characters;
        characters.setFont(font);
        if (style.color)
            characters.setForeground(QColor(*style.color));
        QTextBlockFormat paragraph;
        paragraph.setAlignment(alignments[int(style.alignment)]);

        const QStringList lines = string.split('\n');
        for (qsizetype i = 0; i < lines.size(); ++i) {
            if (i > 0)
                cursor.insertBlock();
            if (cursor.atBlockStart()) {
                cursor.setBlockFormat(paragraph);
                cursor.setBlockCharFormat(characters);
            }
            cursor.insertText(lines[i], characters);
        }
    }
    cursor.endEditBlock();
}

QRectF noteBoundsOf(const ActionElement &block)
{
    const ElementNote *note = block.shownNote();
    return note ? NoteBox(*note).noteBounds() : QRectF();
}
