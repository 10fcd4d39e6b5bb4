#include "Editor/Report/ProfileText.h"

#include "Basics/TextAdditions.h"
#include "Programming/Notes/AttributedText.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QTextCursor>
#include <QTextDocument>

namespace
{

/// The unit is the height of a line, so that the columns grow with the user's font.
QTextBlockFormat formatOf(ProfileText::Style style, qreal unit)
{
    QTextBlockFormat format;
    const auto hang = [&](qreal first, qreal others) {
        format.setLeftMargin(others * unit);
        format.setTextIndent((first - others) * unit);
    };
    using Tab = QTextOption::Tab;
    if (style == ProfileText::Body) {
        hang(1, 1);
    } else if (style == ProfileText::Fields) {
        hang(1, 10);
        format.setTabPositions({Tab(9 * unit, QTextOption::LeftTab)});
    } else if (style == ProfileText::Columns) {
        hang(0, 10);
        format.setTabPositions({Tab(4 * unit, QTextOption::RightTab), Tab(8 * unit, QTextOption::RightTab),
                                Tab(9 * unit, QTextOption::LeftTab)});
    }
    return format;
}

} // namespace

ProfileText &ProfileText::add(Style style, const QString &lines)
{
    paragraphs_.append({style, vx_stringByAnonymizingPaths(lines.endsWith('\n') ? lines : lines + '\n')});
    return *this;
}

ProfileText &ProfileText::addField(const QString &label, const QString &value)
{
    return add(Fields, label + ":\t" + value);
}

ProfileText &ProfileText::addHeading(const QString &title)
{
    return add(Heading, (paragraphs_.isEmpty() ? "" : "\n") + title + "\n\n");
}

ProfileText &ProfileText::add(const ProfileText &other)
{
    paragraphs_ += other.paragraphs_;
    return *this;
}

QString ProfileText::string() const
{
    QString text;
    for (const auto &paragraph : paragraphs_)
        text += paragraph.second;
    return text;
}

QByteArray ProfileText::rtf() const
{
    AttributedText text;
    for (const auto &[style, lines] : paragraphs_)
        text.append(lines, {.fontName = style == Fixed ? "Courier" : "Helvetica",
                            .fontSize = style == Fixed ? 9.0 : 11.0,
                            .bold = style == Heading,
                            .alignment = TextAlignment::Left});
    return text.rtf();
}

void ProfileText::showIn(QTextDocument &document) const
{
    document.clear();
    const qreal unit = QFontMetricsF(document.defaultFont()).height();
    QTextCursor cursor(&document);
    cursor.beginEditBlock();
    for (const auto &[style, lines] : paragraphs_) {
        QTextCharFormat letters;
        if (style == Heading)
            letters.setFontWeight(QFont::Bold);
        else if (style == Fixed)
            letters.setFontFamilies(
                {QFontDatabase::systemFont(QFontDatabase::FixedFont).family(), "monospace"});
        cursor.setBlockFormat(formatOf(style, unit));
        cursor.insertText(lines, letters);
    }
    cursor.endEditBlock();
}
