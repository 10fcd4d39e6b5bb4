#include "Basics/TypedNumber.h"

#include <QLocale>

#include <gtest/gtest.h>

TEST(TypedNumber, EitherSignBeginsAFractionAndTheLanguageDecidesOnlyWhereBothReadingsFit)
{
    const QLocale english("en_US"), german("de_DE"), french("fr_FR"), spanish("es_ES");
    const struct {
        const char *typed;
        std::optional<double> inEnglish, inGerman, inFrench, inSpanish;
    } cases[] = {
        {"0,5", 0.5, 0.5, 0.5, 0.5},
        {"0.5", 0.5, 0.5, 0.5, 0.5},
        {"-1,5", -1.5, -1.5, -1.5, -1.5},
        {"10.25", 10.25, 10.25, 10.25, 10.25},
        {"1,500", 1500, 1.5, 1.5, 1.5},
        {"1.500", 1.5, 1500, 1.5, 1500},
        {"0,125", 0.125, 0.125, 0.125, 0.125},
        {"0.125", 0.125, 0.125, 0.125, 0.125},
        {"1500,250", 1500.25, 1500.25, 1500.25, 1500.25},
        {"1,234.5", 1234.5, 1234.5, 1234.5, 1234.5},
        {"1.234,5", 1234.5, 1234.5, 1234.5, 1234.5},
        {"1,234,567", 1234567, 1234567, 1234567, 1234567},
        {" 7. ", 7, 7, 7, 7},
        {"7,", 7, 7, 7, 7},
        {"1 500", {}, {}, 1500, {}},
        {"", {}, {}, {}, {}},
        {"-", {}, {}, {}, {}},
        {"1/2", {}, {}, {}, {}},
        {"1,2,3", {}, {}, {}, {}},
        {"500 m", {}, {}, {}, {}},
        {"inf", {}, {}, {}, {}},
    };
    for (const auto &[typed, inEnglish, inGerman, inFrench, inSpanish] : cases) {
        const std::pair<QLocale, std::optional<double>> expected[] = {
            {english, inEnglish}, {german, inGerman}, {french, inFrench}, {spanish, inSpanish}};
        for (const auto &[language, number] : expected) {
            QLocale::setDefault(language);
            EXPECT_EQ(typedNumber(typed), number) << typed << " in " << qPrintable(language.name());
        }
    }
}
