#pragma once

#include <QList>
#include <QString>

#include <optional>

/// The numbers are part of the user's settings.
enum class TextAlignment { Left = 0, Right = 1, Center = 2, Justified = 3, Natural = 4 };

struct TextStyle {
    QString fontName = {}; ///< none: the desktop's
    double fontSize = 10;
    bool bold = false;
    bool italic = false;
    bool underlined = false;
    bool struckOut = false;
    std::optional<quint32> color = {};               ///< 0xRRGGBB; none: the desktop's colour for text
    TextAlignment alignment = TextAlignment::Center; ///< a paragraph has that of its first character

    /// Brings a size from outside to one that can be drawn.
    void setFontSize(double size);
    bool operator==(const TextStyle &) const = default;
};

/// Text with fonts, colours and alignments.
class AttributedText
{
public:
    struct Run {
        QString text;
        TextStyle style;
        bool operator==(const Run &) const = default;
    };

    AttributedText() = default;
    AttributedText(const QString &text, const TextStyle &style) { append(text, style); }

    /// Nothing for data that is not in the Rich Text Format. What a style can't say is passed over.
    static std::optional<AttributedText> fromRTF(const QByteArray &data);
    QByteArray rtf() const;

    void append(const QString &text, const TextStyle &style);
    /// None is empty, and neighbours differ in style.
    const QList<Run> &runs() const { return runs_; }
    bool isEmpty() const { return runs_.isEmpty(); }
    QString string() const;

    bool operator==(const AttributedText &) const = default;

private:
    QList<Run> runs_;
};
