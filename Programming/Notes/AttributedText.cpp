#include "Programming/Notes/AttributedText.h"

#include <QHash>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <vector>

namespace
{

/// In the order of TextAlignment.
constexpr const char *alignmentWords[] = {"ql", "qr", "qc", "qj"};

QChar fromCodePage(uchar byte)
{
    static constexpr char16_t beyondLatin1[] = u"€?‚ƒ„…†‡ˆ‰Š‹Œ?Ž??‘’“”•–—˜™š›œ?žŸ";
    return byte >= 0x80 && byte < 0xA0 ? QChar(beyondLatin1[byte - 0x80]) : QChar(byte);
}

QByteArray escaped(const QString &text)
{
    QByteArray data;
    for (const QChar character : text) {
        const char16_t code = character.unicode();
        if (code == '\n')
            data += "\\par\n";
        else if (code == '\t')
            data += "\\tab ";
        else if (code == '\\' || code == '{' || code == '}')
            data.append('\\').append(char(code));
        else if (code < ' ' || code > '~')
            data += "\\u" + QByteArray::number(qint16(code)) + '?';
        else
            data += char(code);
    }
    return data;
}

class RTFReader
{
public:
    explicit RTFReader(const QByteArray &data) : data_(data) {}

    std::optional<AttributedText> read()
    {
        if (!data_.startsWith("{\\rtf"))
            return std::nullopt;
        while (position_ < data_.size()) {
            const char byte = data_[position_++];
            if (byte == '{') {
                if (outer_.size() > deepestGroup)
                    return std::nullopt;
                outer_.push_back(group_);
            } else if (byte == '}') {
                group_ = outer_.back();
                outer_.pop_back();
                if (outer_.empty())
                    return text_;
            } else if (byte == '\\') {
                readControl();
            } else if (byte != '\n' && byte != '\r') {
                take(fromCodePage(uchar(byte)));
            }
        }
        return std::nullopt;
    }

private:
    static constexpr size_t deepestGroup = 100;
    static TextStyle plain(TextAlignment alignment) { return {.fontSize = 12, .alignment = alignment}; }

    struct Group {
        enum Content { Text, Fonts, Colors, Unused } content = Text;
        TextStyle style = plain(TextAlignment::Left);
        int font = 0;
        int standIns = 1; ///< how many characters follow a Unicode one, for readers that don't know it
    };

    uchar next() const { return position_ < data_.size() ? uchar(data_[position_]) : 0; }
    template <class Condition>
    QByteArray scan(const Condition &belongs)
    {
        const qsizetype start = position_;
        while (belongs(next()))
            ++position_;
        return data_.mid(start, position_ - start);
    }

    void readControl()
    {
        const QByteArray word = scan([](uchar byte) { return byte < 0x80 && std::isalpha(byte); });
        if (word.isEmpty())
            return readSymbol();
        const QByteArray number = scan([](uchar byte) { return byte == '-' || std::isdigit(byte); });
        position_ += next() == ' ';
        obey(word, number.isEmpty() ? 1 : number.toInt());
    }

    void readSymbol()
    {
        const uchar symbol = next();
        ++position_;
        if (symbol == '\'') {
            take(fromCodePage(uchar(data_.mid(position_, 2).toUInt(nullptr, 16))));
            position_ += 2;
        } else if (symbol == '*') {
            group_.content = Group::Unused;
        } else if (symbol == '\n' || symbol == '\r') {
            take('\n');
        } else if (symbol == '~') {
            take(QChar::Nbsp);
        } else if (symbol == '\\' || symbol == '{' || symbol == '}') {
            take(QChar(symbol));
        }
    }

    void obey(const QByteArray &word, int number)
    {
        static const QHash<QByteArray, char16_t> characters{
            {"par", u'\n'},      {"line", u'\u2028'}, {"tab", u'\t'},   {"emdash", u'—'},
            {"endash", u'–'},    {"lquote", u'‘'},    {"rquote", u'’'}, {"ldblquote", u'“'},
            {"rdblquote", u'”'}, {"bullet", u'•'}};
        static const QHash<QByteArray, Group::Content> contents{
            {"fonttbl", Group::Fonts}, {"colortbl", Group::Colors}, {"stylesheet", Group::Unused},
            {"info", Group::Unused},   {"pict", Group::Unused},     {"header", Group::Unused},
            {"footer", Group::Unused}};
        static const QHash<QByteArray, int> colorShifts{{"red", 16}, {"green", 8}, {"blue", 0}};

        TextStyle &style = group_.style;
        const auto alignment = std::ranges::find_if(alignmentWords, [&](auto each) { return word == each; });
        if (characters.contains(word)) {
            take(characters[word]);
        } else if (contents.contains(word)) {
            group_.content = contents[word];
        } else if (colorShifts.contains(word)) {
            color_ = color_.value_or(0) | quint32(number & 0xFF) << colorShifts[word];
        } else if (alignment != std::end(alignmentWords)) {
            style.alignment = TextAlignment(alignment - alignmentWords);
        } else if (word == "u") {
            toSkip_ = 0;
            take(char16_t(number));
            toSkip_ = group_.standIns;
        } else if (word == "uc") {
            group_.standIns = number;
        } else if (word == "f") {
            group_.font = number;
            style.fontName = fonts_.value(number).trimmed();
        } else if (word == "fs") {
            style.setFontSize(number / 2.0);
        } else if (word == "cf") {
            style.color = colors_.value(number);
        } else if (word == "b") {
            style.bold = number;
        } else if (word == "i") {
            style.italic = number;
        } else if (word == "ul" || word == "ulnone") {
            style.underlined = number && word == "ul";
        } else if (word == "strike") {
            style.struckOut = number;
        } else if (word == "pard") {
            style.alignment = TextAlignment::Left;
        } else if (word == "plain") {
            style = plain(style.alignment);
        }
    }

    void take(QChar character)
    {
        if (toSkip_ > 0)
            --toSkip_;
        else if (group_.content == Group::Text)
            text_.append(character, group_.style);
        else if (group_.content == Group::Fonts && character != ';')
            fonts_[group_.font] += character;
        else if (group_.content == Group::Colors && character == ';')
            colors_ << std::exchange(color_, std::nullopt);
    }

    const QByteArray &data_;
    qsizetype position_ = 0;
    Group group_;
    std::vector<Group> outer_;
    int toSkip_ = 0;
    QHash<int, QString> fonts_;
    QList<std::optional<quint32>> colors_;
    std::optional<quint32> color_;
    AttributedText text_;
};

/// The entry's place in the table, to which it is added if need be.
template <class T>
QByteArray placeIn(QList<T> &table, const T &entry)
{
    if (!table.contains(entry))
        table << entry;
    return QByteArray::number(table.indexOf(entry));
}

} // namespace

void TextStyle::setFontSize(double size)
{
    if (std::isfinite(size))
        fontSize = std::clamp(size, 1.0, 288.0);
}

std::optional<AttributedText> AttributedText::fromRTF(const QByteArray &data)
{
    return RTFReader(data).read();
}

QByteArray AttributedText::rtf() const
{
    QList<QString> fonts;
    QList<std::optional<quint32>> colors{std::nullopt};
    QByteArray body;
    for (const auto &[text, style] : runs_) {
        body += "\\plain\\" + QByteArray(alignmentWords[size_t(style.alignment) % std::size(alignmentWords)]);
        body += "\\f" + placeIn(fonts, style.fontName);
        body += "\\fs" + QByteArray::number(qRound(style.fontSize * 2));
        body += "\\cf" + placeIn(colors, style.color);
        body += QByteArray(style.bold ? "\\b" : "") + (style.italic ? "\\i" : "") +
                (style.underlined ? "\\ul" : "") + (style.struckOut ? "\\strike" : "");
        body += ' ' + escaped(text);
    }
    QByteArray data = "{\\rtf1\\ansi\\ansicpg1252{\\fonttbl";
    for (qsizetype i = 0; i < fonts.size(); ++i)
        data += "{\\f" + QByteArray::number(i) + "\\fnil " + escaped(fonts[i]) + ";}";
    data += "}{\\colortbl;";
    for (const auto &color : colors.mid(1))
        data += QString::asprintf("\\red%u\\green%u\\blue%u;", *color >> 16 & 0xFF, *color >> 8 & 0xFF,
                                  *color & 0xFF)
                    .toLatin1();
    return data + "}\n" + body + '}';
}

void AttributedText::append(const QString &text, const TextStyle &style)
{
    if (text.isEmpty())
        return;
    if (!runs_.isEmpty() && runs_.last().style == style)
        runs_.last().text += text;
    else
        runs_.append({text, style});
}

QString AttributedText::string() const
{
    QString text;
    for (const Run &run : runs_)
        text += run.text;
    return text;
}
