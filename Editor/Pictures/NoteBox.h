#pragma once

#include <QColor>
#include <QFont>
#include <QRectF>

#include <memory>

class ActionElement;
class AttributedText;
class ElementNote;
class QPainter;
class QTextDocument;
struct TextStyle;

/// A note as it stands on the page. Made when it is needed; the layout of its text is kept.
class NoteBox
{
public:
    /// A maximum of 0 is none.
    explicit NoteBox(const ElementNote &note, const QSizeF &maximumNoteSize = {0, 0});

    QRectF noteBounds() const { return bounds_; }
    void drawNote(QPainter &painter) const;
    /// The line from the block to the box, for a note that wants one.
    void drawLeader(QPainter &painter) const;

    /// A lighter form of the block's colours; grey without a block.
    static QColor defaultBackgroundColor(const ActionElement *block);
    /// Adds the text to an empty document.
    static void fill(QTextDocument &document, const AttributedText &text);
    /// To and from a font dialog. Notes take the number of their size as pixels; the dialog calls it points.
    static QFont fontToChoose(const TextStyle &style);
    static void takeChosenFont(TextStyle &style, const QFont &chosen);

private:
    QColor backgroundColor() const;

    const ElementNote &note_;
    std::shared_ptr<QTextDocument> document_;
    QRectF bounds_;
};

/// Where the block's note stands; empty when it shows none.
QRectF noteBoundsOf(const ActionElement &block);
