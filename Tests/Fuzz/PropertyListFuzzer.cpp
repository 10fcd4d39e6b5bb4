#include "Fuzzer.h"

#include "Platform/PropertyLists/PropertyList.h"

#include <QDateTime>

using namespace Platform;

QByteArrayList validInputs()
{
    const QVariantList shared{
        "a", "b", 1, -1, 0.5, true, ~0ull, QByteArray("data"), QDateTime::currentDateTimeUtc()};
    const QVariantMap document{{"ä", shared}, {"Elements", QVariantList{QVariantMap{{"a", shared}}, "ä€😀"}}};
    return {
        *dataFromPropertyList(document),
        R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0"><dict><key>a&amp;</key><array><integer>-1</integer><real>0.5</real><true/><dict/>
<string>a<![CDATA[<]]>&#x20AC;<!-- b --></string><data>AAEC</data><date>2020-01-02T03:04:05Z</date></array></dict>
</plist>)",
        R"(( { Title = "a\"\n\U00e4"; Data = <00ff 1a>; }, (b, -5) ))",
    };
}

/// What could be read can be written, and is the same when it is read again.
void use(const QByteArray &input)
{
    const std::optional<QVariant> value = propertyListFromData(input);
    if (!value)
        return;
    const QByteArray written = dataFromPropertyList(*value).value();
    if (dataFromPropertyList(propertyListFromData(written).value()) != written)
        std::abort();
}
