#include "Basics/VXVersionNumber.h"

#include "Basics/TextScanner.h"
#include "Platform/Bundle.h"
#include "Platform/TextFormat.h"

#include <QStringList>

VXVersionNumber::VXVersionNumber(const QString &text)
{
    if (text.isNull())
        return;

    // The first separator found anywhere decides, so the order counts: "1.0beta2" is the second alpha.
    static const struct {
        const char *separator;
        Phase phase;
    } phases[] = {{"a", Alpha},     {"b", Beta},       {"d", Development},
                  {"f", Candidate}, {"rc", Candidate}, {"r", Release}};

    QString numbers = text.toLower();
    phase = Release;
    for (const auto &[separator, itsPhase] : phases) {
        const QStringList pieces = numbers.split(separator);
        if (pieces.size() > 1) {
            phase = itsPhase;
            phaseVersion = TextScanner(pieces[1]).scanInt().value_or(0);
            numbers = pieces[0];
            break;
        }
    }

    TextScanner scanner(numbers);
    for (int *part : {&majorVersion, &minorVersion, &patchVersion}) {
        const std::optional<int> number = scanner.scanInt();
        if (!number)
            return;
        *part = *number;
        if (!scanner.scanLiteral("."))
            return;
    }
}

VXVersionNumber VXVersionNumber::versionNumberFromMainBundle()
{
    return VXVersionNumber(Platform::Bundle::version());
}

QString VXVersionNumber::stringValue() const
{
    QString text = QString::number(majorVersion);
    if (minorVersion || patchVersion || phaseVersion)
        text += Platform::formatted(".%ld", minorVersion);
    if (patchVersion || phaseVersion)
        text += Platform::formatted(".%ld", patchVersion);
    if (phaseVersion)
        text += Platform::formatted("%C%ld", "?dabfr"[phase], phaseVersion);
    return text;
}
