#pragma once

#include <QString>

#include <compare>

/// A version such as 10.13.6, 4.10b2 or 4.1rc3, read from texts, printed and ordered.
class VXVersionNumber
{
public:
    enum Phase { Development = 1, Alpha, Beta, Candidate, Release };

    /// 0.0.0, in development.
    VXVersionNumber() = default;
    /// An absent (null) text gives the same; every other text without a phase letter is a release.
    explicit VXVersionNumber(const QString &text);

    /// The build's own version.
    static VXVersionNumber versionNumberFromMainBundle();
    /// The newest system that documents and updates ask for.
    static VXVersionNumber versionNumberWithSystemVersion() { return VXVersionNumber("10.15"); }

    bool isReleasePhase() const { return phase == Release; }
    bool isCandidatePhase() const { return phase == Candidate; }

    /// Parts that are 0 at the end are left out, and so is a phase without a number.
    QString stringValue() const;

    /// In the order of declaration: numbers first, then the phase.
    friend auto operator<=>(const VXVersionNumber &, const VXVersionNumber &) = default;

    int majorVersion = 0;
    int minorVersion = 0;
    int patchVersion = 0;
    Phase phase = Development;
    int phaseVersion = 0;
};
