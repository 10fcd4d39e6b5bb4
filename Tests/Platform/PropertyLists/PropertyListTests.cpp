#include "Platform/PropertyLists/PropertyList.h"

#include "Platform/Folders.h"
#include "Platform/PropertyLists/Values.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QStringEncoder>
#include <QtEndian>

#include <gtest/gtest.h>

#include <unistd.h>

using namespace Platform;

namespace
{

QByteArray bigEndian(quint64 value)
{
    value = qToBigEndian(value);
    return QByteArray(reinterpret_cast<const char *>(&value), sizeof value);
}

/// How an object refers to another one.
QByteArray to(int object) { return bigEndian(object).last(2); }

/// A binary list of the objects. The first is the root.
QByteArray binaryList(const QByteArrayList &objects)
{
    QByteArray data = "bplist00";
    QByteArray offsets;
    for (const QByteArray &object : objects) {
        offsets += bigEndian(data.size());
        data += object;
    }
    const quint64 table = data.size();
    return data + offsets + QByteArray(6, '\0') + "\x08\x02" + bigEndian(objects.size()) + bigEndian(0) +
           bigEndian(table);
}

/// Objects each of which holds the next one a number of times.
QByteArray nested(int depth, int times)
{
    QByteArrayList objects;
    for (int i = 1; i < depth; ++i)
        objects += char(0xA0 | times) + to(i).repeated(times);
    return binaryList(objects << "\x09");
}

QByteArray xml(const QByteArray &content) { return "<plist version=\"1.0\">" + content + "</plist>"; }

} // namespace

TEST(PropertyList, ReadsWhatItWrites)
{
    const QDateTime date = QDateTime::fromMSecsSinceEpoch(1'600'000'000'123).toUTC();
    const QVariantList values{
        true,
        false,
        0,
        255,
        256,
        65536,
        1ll << 32,
        -1,
        std::numeric_limits<qint64>::min(),
        ~0ull,
        0.1,
        -2.0,
        "",
        "text",
        QString(20, 'a'),
        "ä€😀",
        QString(70'000, u'ä'),
        QByteArray(),
        QByteArray("\0\xFF", 2),
        date,
        date.addYears(-100),
        date.addYears(100),
        QVariantList(),
        QVariantMap(),
        QVariantMap{{"", 1}, {"ä", QVariantList{1, QVariantMap{{"inner", "text"}}}}},
    };
    const std::optional<QVariant> read = propertyListFromData(dataFromPropertyList(values).value());
    ASSERT_TRUE(read);
    const QVariantList found = read->toList();
    ASSERT_EQ(found.size(), values.size());
    for (qsizetype i = 0; i < values.size(); ++i) {
        EXPECT_TRUE(areEqual(found[i], values[i])) << "value " << i;
        EXPECT_EQ(isBoolean(found[i]), isBoolean(values[i])) << "value " << i;
    }
    EXPECT_EQ(propertyListFromData(dataFromPropertyList(QStringLiteral("a\0b")).value()), "ab");
}

TEST(PropertyList, ReadsXml)
{
    const QByteArray data = R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
    <!-- </dict> -->
    <key>a &amp; b</key> <string>ä <![CDATA[</dict>]]></string>
    <key>numbers</key>
    <array> <integer>-5</integer> <integer>18446744073709551615</integer> <real>0.5</real> <true/> </array>
    <key>date</key> <date>1999-12-31T23:59:59Z</date>
    <key>data</key> <data>AP8=</data>
</dict>
</plist>)";
    const QVariantMap expected{
        {"a & b", "ä </dict>"},
        {"numbers", QVariantList{-5, ~0ull, 0.5, true}},
        {"date", QDateTime::fromString("1999-12-31T23:59:59Z", Qt::ISODate)},
        {"data", QByteArray("\0\xFF", 2)},
    };
    EXPECT_TRUE(areEqual(propertyListFromData(data).value(), expected));

    for (const auto encoding : {QStringConverter::Utf8, QStringConverter::Utf16LE, QStringConverter::Utf16BE})
        for (const auto mark : {QStringConverter::Flag::Default, QStringConverter::Flag::WriteBom}) {
            const QByteArray encoded = QStringEncoder(encoding, mark)(QString::fromUtf8(data));
            EXPECT_TRUE(areEqual(propertyListFromData(encoded).value_or(0), expected))
                << encoded.first(4).toHex().toStdString();
        }
}

TEST(PropertyList, ReadsXmlThatOtherProgramsWriteAgainstItsRules)
{
    EXPECT_EQ(propertyListFromData("\n<?xml version=\"1.0\"?>" + xml("<string>a\v\uFFFFb</string>")), "ab");
    const QVariantList numbers{123, 31, -31, std::numeric_limits<double>::infinity()};
    EXPECT_EQ(propertyListFromData(xml("<array><integer>0123</integer><integer>0x1F</integer>"
                                       "<integer>-0X1f</integer><real>+Infinity</real></array>")),
              numbers);
}

TEST(PropertyList, ReadsTheOldTextForm)
{
    const auto list = propertyListFromData(R"(
( { Title = "a (\"b\")\\n\n\U00e4"; Pages = ( ); "Data" = <00ff 1A>; }, { }, (-5, "") )
)");
    const QVariantMap page{
        {"Title", "a (\"b\")\\n\nä"}, {"Pages", QVariantList()}, {"Data", QByteArray("\0\xFF\x1A", 3)}};
    EXPECT_EQ(list, (QVariantList{page, QVariantMap(), QVariantList{"-5", ""}}));
}

TEST(PropertyList, RefusesWhatIsNoSoundList)
{
    const QByteArray good = dataFromPropertyList(QVariantMap{{"key", "value"}}).value();
    const struct {
        const char *name;
        QByteArray data;
    } rows[] = {
        {"nothing", ""},
        {"text", "some text"},
        {"cut off", good.left(good.size() - 1)},
        {"holds itself", binaryList({"\xA1" + to(1), "\xA1" + to(0)})},
        {"grows without end", nested(100, 9)},
        {"stands for a million objects", nested(20, 2)},
        {"deep", nested(513, 1)},
        {"unknown object", binaryList({"\xA1" + to(1)})},
        {"huge count", binaryList({"\xAF\x13" + bigEndian(~0ull), "\x09"})},
        {"huge text", binaryList({"\x6F\x13" + bigEndian(1ull << 63)})},
        {"null character in a key",
         binaryList({"\xD1" + to(1) + to(2), QByteArray("\x62\0a\0\0", 5), "\x09"})},
        {"no text as key", binaryList({"\xD1" + to(1) + to(1), "\x09"})},
        {"null", binaryList({QByteArray(1, '\0')})},
        {"UID", binaryList({"\x80\x01"})},
        {"deep XML", xml(QByteArray("<array>").repeated(100'000))},
        {"deep XML, closed in a quotation", xml(QByteArray("<array a=\"></array>\">").repeated(100'000))},
        {"deep XML, closed in an instruction", xml(QByteArray("<array><? </array> ?>").repeated(100'000))},
        {"XML with a member without a key", xml("<dict><true/></dict>")},
        {"XML with a key without a member", xml("<dict><key>a</key></dict>")},
        {"XML with an entity that nobody knows",
         "<!DOCTYPE plist PUBLIC \"a\" \"b\">" + xml("<string>&a;</string>")},
        {"XML that grows", "<!DOCTYPE plist [<!ENTITY a \"" + QByteArray(1000, 'a') + "\">]>" +
                               xml("<string>" + QByteArray("&a;").repeated(1000) + "</string>")},
        {"old text, cut off", "( { a = \"b"},
        {"old text, cut off in a sign", "( \"\\U00"},
        {"old text with a null character", R"({ a\U0000 = b; })"},
        {"old text with a comment", "( /* a */ b )"},
        {"deep old text", QByteArray("(").repeated(100'000)},
    };
    for (const auto &row : rows) {
        QString problem;
        EXPECT_FALSE(propertyListFromData(row.data, &problem)) << row.name;
        EXPECT_FALSE(problem.isEmpty()) << row.name;
    }
    EXPECT_TRUE(propertyListFromData(nested(512, 1)));
    EXPECT_TRUE(propertyListFromData(nested(5, 9))) << "objects may have many places";
}

TEST(PropertyList, WritesOnlyWhatCanBeRead)
{
    QVariant deep = 1;
    for (int depth = 2; depth <= 512; ++depth)
        deep = QVariantList{deep};
    EXPECT_TRUE(propertyListFromData(dataFromPropertyList(deep).value()));
    for (const QVariant &value :
         {QVariant(QVariantList{deep}), QVariant(), QVariant(QVariantList{nullMarker()}),
          QVariant(QVariantMap{{"a", QVariant()}}), QVariant(QChar('a'))}) {
        QString problem;
        EXPECT_FALSE(dataFromPropertyList(value, &problem));
        EXPECT_FALSE(problem.isEmpty());
    }

    // A short file must not stand for a list so large that it looks like an attack.
    const QString longText(100'000, 'a');
    EXPECT_GT(dataFromPropertyList(QVariantList(10, longText)).value().size(), 10 * longText.size());
}

class PropertyListFiles : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(Folders::makePrivateFolder(folder)); }
    void TearDown() override { QDir(folder).removeRecursively(); }

    void put(const QByteArray &content)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }

    const QString folder = Folders::users() + "/lists";
    const QString path = folder + "/list.plist";
};

TEST_F(PropertyListFiles, TellWhatIsWrongWithThem)
{
    EXPECT_EQ(readPropertyListFile(path).state, PropertyListFile::Absent);
    EXPECT_EQ(readPropertyListFile(folder).state, PropertyListFile::Unreadable);
    put("nonsense");
    EXPECT_EQ(readPropertyListFile(path).state, PropertyListFile::Damaged);
    EXPECT_TRUE(writePropertyListFile(path, 5));
    const PropertyListFile file = readPropertyListFile(path);
    EXPECT_EQ(file.state, PropertyListFile::Good);
    EXPECT_EQ(file.value, 5);
}

TEST_F(PropertyListFiles, AreNotReplacedByWhoCouldNotReadThem)
{
    ASSERT_TRUE(QDir().mkdir(path));
    ASSERT_EQ(readPropertyListFile(path).state, PropertyListFile::Unreadable);
    ASSERT_TRUE(QDir().rmdir(path));
    put("<plist><true/></plist>"); // the user mends it meanwhile
    QString problem;
    EXPECT_FALSE(writePropertyListFile(path, 1, &problem));
    EXPECT_EQ(problem, "it is no file");
    EXPECT_EQ(readPropertyListFile(path).value, true);
    EXPECT_TRUE(writePropertyListFile(path, 1));
}

TEST_F(PropertyListFiles, OfRootBelongToTheUserWhoseFolderItIs)
{
    if (::geteuid() != 0)
        GTEST_SKIP() << "only root can give files away";
    constexpr uid_t user = 1000, other = 1001;
    const auto owner = [](const QString &made) { return QFileInfo(made).ownerId(); };
    ASSERT_EQ(::chown(qPrintable(folder), user, user), 0);
    const QString below = folder + "/new/inner";
    EXPECT_EQ(Folders::makePrivateFolders(below), "");
    EXPECT_TRUE(writePropertyListFile(below + "/list.plist", 1));
    for (const QString &made : {folder + "/new", below, below + "/list.plist"})
        EXPECT_EQ(owner(made), user) << qPrintable(made);

    put("theirs");
    ASSERT_EQ(::chown(qPrintable(path), other, other), 0);
    ASSERT_TRUE(QFile::link(path, folder + "/link"));
    EXPECT_TRUE(writePropertyListFile(folder + "/link", 1));
    EXPECT_EQ(owner(path), other);
    EXPECT_EQ(readPropertyListFile(path).value, 1) << "the link still leads there";
}

TEST_F(PropertyListFiles, AreReplacedInOneStep)
{
    const QFile::Permissions onlyUser =
        QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser;
    EXPECT_TRUE(writePropertyListFile(path, 1));
    EXPECT_EQ(QFile::permissions(path), onlyUser);

    QFile::setPermissions(path, onlyUser | QFile::ReadGroup);
    EXPECT_TRUE(writePropertyListFile(path, 2));
    EXPECT_EQ(QFile::permissions(path), onlyUser | QFile::ReadGroup);

    EXPECT_FALSE(writePropertyListFile(path, nullMarker()));
    EXPECT_EQ(readPropertyListFile(path).value, 2);
    EXPECT_FALSE(writePropertyListFile(folder + "/absent/list.plist", 1));
    EXPECT_EQ(QDir(folder).entryList(QDir::Files), QStringList("list.plist")) << "nothing is left over";
}

TEST_F(PropertyListFiles, MoveAsideWithoutOverwriting)
{
    EXPECT_FALSE(moveFileAside(path));
    put("one");
    const std::optional<QString> first = moveFileAside(path);
    put("two");
    const std::optional<QString> second = moveFileAside(path);
    ASSERT_TRUE(first && second);
    EXPECT_NE(*first, *second);
    EXPECT_TRUE(QFile::exists(*first) && QFile::exists(*second) && !QFile::exists(path));
}
