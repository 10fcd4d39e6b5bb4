#include "Platform/Linux/IBusLayouts.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

using namespace Platform;

/// Nothing is run that a description names, and what is broken or no file at all hides none of the others.
TEST(IBusLayouts, AreThoseThatTheDescriptionsName)
{
    const QTemporaryDir folder;
    const QByteArray run = folder.filePath("run").toUtf8();
    const std::pair<const char *, QByteArray> files[] = {
        {"hangul.xml", R"(<?xml version="1.0" encoding="utf-8"?>
            <!-- filename: hangul.xml -->
            <component>
                <name>org.freedesktop.IBus.Hangul</name>
                <exec>touch )" +
                           run + R"(</exec>
                <engines>
                    <engine>
                        <name>hangul</name>
                        <layout>kr</layout>
                        <layout_variant>kr104</layout_variant>
                        <symbol>&#xD55C;</symbol>
                    </engine>
                    <engine><name>kkc</name><layout>default</layout><layout_variant>kana</layout_variant></engine>
                    <engine><name>old</name><layout>jp(kana)</layout></engine>
                    <engine><name>none</name></engine>
                </engines>
            </component>)"},
        {"broken.xml",
         "<component><engines><engine><name>chewing</name><layout> us\n</layout></engine></component>"},
        {"program.xml", "<component><engines exec='touch " + run + "'/></component>"},
        {"empty.xml", ""},
        {"skk.xml~", "<engine><name>skk</name><layout>jp</layout></engine>"}};
    for (const auto &[name, contents] : files) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(contents);
    }
    ASSERT_EQ(::mkfifo(folder.filePath("a.xml").toUtf8(), 0600), 0); // whoever opens it waits for a writer
    ASSERT_EQ(::symlink("a.xml", folder.filePath("b.xml").toUtf8()), 0);
    qputenv("IBUS_COMPONENT_PATH", "/missing:" + folder.path().toUtf8());
    EXPECT_EQ(layoutsOfInputMethods(), (QHash<QString, QString>{{"hangul", "kr+kr104"}, {"chewing", "us"}}));
    EXPECT_FALSE(QFile::exists(run));
}
