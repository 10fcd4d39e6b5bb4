#pragma once

#include <QList>
#include <QString>

class QTextDocument;

/// A page of the profile. Since it is made to be sent away, nothing gets into it with the user's home folder.
class ProfileText
{
public:
    enum Style {
        Heading,
        Body,
        Fields,  ///< lines of a label, a tab and a value
        Columns, ///< lines of two numbers and a text, each after a tab
        Fixed
    };

    /// Whole lines; the last one's line break may be left out.
    ProfileText &add(Style style, const QString &lines);
    ProfileText &addField(const QString &label, const QString &value);
    /// A heading between empty lines.
    ProfileText &addHeading(const QString &title);
    ProfileText &add(const ProfileText &other);

    QString string() const;
    QByteArray rtf() const;
    void showIn(QTextDocument &document) const;

private:
    QList<std::pair<Style, QString>> paragraphs_;
};
