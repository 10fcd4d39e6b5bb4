#pragma once

#include <QVariant>

/// The file that holds the user's programming: a property list of one array, the shared values first and then
/// the root group's children. Builds before a release keep a file of their own.
namespace ProgrammingDocument
{

enum Source {
    Document,
    OldSettings,        ///< programming that older versions kept in the settings
    DefaultProgramming, ///< what comes with the program, for users who have none of their own
};

struct Programming {
    QVariantList dictionaries;
    Source source = Document;
    QString path = {}; ///< of a document
};

/// The collections in a file of exported programming; what can't be read is left out.
QVariantList exportedItems(const QString &path);

/// The programming to load. A file that exists but gives none is kept aside.
Programming read();

/// Something in the document could not be used, and the next save would lose it for good.
void keepCopyOf(const QString &path);

struct KeptFile {
    QString path; ///< empty when none could be kept
    bool isPartlyRead;
};
/// What the user has not been told of yet.
std::vector<KeptFile> takeFilesKeptAside();

/// For a user whose programming is empty: where it is looked for, or what is wrong with the file there.
QString whyThereIsNone();

/// Answers whether the programming is on the disk. When it is not, all older files are as they were.
bool write(const QVariantList &dictionaries, QString *reason = nullptr);

} // namespace ProgrammingDocument
