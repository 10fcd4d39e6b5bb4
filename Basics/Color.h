#pragma once

#include <QString>

#include <array>
#include <optional>
#include <vector>

/// A colour that keeps the colour space it was given in. Components lie between 0 and 1.
class Color
{
public:
    enum Space { CalibratedWhite, DeviceWhite, CalibratedRGB, DeviceRGB, DeviceCMYK, Named };
    struct RGBA {
        double red = 0, green = 0, blue = 0, alpha = 0;
    };

    /// The components in the order of the text form, alpha last.
    Color(Space space, const std::vector<double> &components);
    /// A colour that a catalog gives a name. What it looks like only the catalog knows.
    Color(const QString &catalog, const QString &name);

    /// In calibrated red, green and blue; nothing for a named colour.
    std::optional<RGBA> rgba() const;

    /// The text form: the colour space's name and the labelled components.
    QString vxw_stringValue() const;
    static std::optional<Color> vxw_colorWithString(const QString &text);

    /// The form that files keep.
    QByteArray vxw_archivedData() const;
    /// Nothing for data of any other origin, such as the archives of other systems.
    static std::optional<Color> vxw_colorWithArchivedData(const QByteArray &data);

    /// Whether both look the same: no component differs by more than 0.001.
    bool vxw_isEqualToColor(const Color &other) const;
    /// In calibrated red, green and blue; transparent black for a named colour.
    Color vxw_colorByMultiplyingAlphaBy(double factor) const;

private:
    Space space_;
    std::array<double, 5> components_{};
    std::array<QString, 2> names_;
};
