#include "Platform/Bundle.h"

#include <QDataStream>
#include <QFile>
#include <QLocale>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// A file of the toolkit's translation format with one text.
QByteArray translationFile(const QByteArray &english, const QString &translation)
{
    enum Section : quint8 { Hashes = 0x42, Messages = 0x69 };
    enum Tag : quint8 { End = 1, Translation = 3 };
    const QByteArray magic = QByteArray::fromHex("3cb86418caef9c95cd211cbf60a1bddd");

    quint32 hash = 0;
    for (const char character : english) {
        hash = (hash << 4) + quint8(character);
        hash ^= (hash & 0xf0000000) >> 24;
        hash &= 0x0fffffff;
    }
    QByteArray message;
    QDataStream(&message, QIODevice::WriteOnly) << quint8(Translation) << translation << quint8(End);
    QByteArray file = magic;
    QDataStream(&file, QIODevice::Append)
        << quint8(Hashes) << quint32(8) << hash << quint32(0) << quint8(Messages) << message;
    return file;
}

} // namespace

TEST(Bundle, showsTextsInTheUsersLanguage)
{
    EXPECT_EQ(Bundle::localized("Save"), "Save");

    QTemporaryDir folder;
    QFile file(folder.filePath("Gantrix_de.qm"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(translationFile("Save", "Sichern…"));
    file.close();

    Bundle::setTranslations(folder.path(), QLocale("de_AT"));
    EXPECT_EQ(Bundle::localized("Save"), "Sichern…");
    EXPECT_EQ(Bundle::localized("Don't Save"), "Don't Save") << "a text without a translation stays";
    EXPECT_EQ(Bundle::localized(""), "");

    Bundle::setTranslations(folder.path(), QLocale("fr_FR"));
    EXPECT_EQ(Bundle::localized("Save"), "Save");
}

TEST(Bundle, findsResources)
{
    EXPECT_EQ(Bundle::resource("no such thing"), "");
    Bundle::setVersion("5.0b1");
    EXPECT_EQ(Bundle::version(), "5.0b1");
}
