#include "Basics/Color.h"

#include "Basics/TextScanner.h"
#include "Platform/Log.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>

using namespace Platform;

namespace
{

struct SpaceText {
    const char *name;
    std::vector<const char *> labels;
};

/// In the order of `Color::Space`.
const SpaceText spaces[] = {
    {"NSCalibratedWhiteColorSpace", {"white:", "alpha:"}},
    {"NSDeviceWhiteColorSpace", {"white:", "alpha:"}},
    {"NSCalibratedRGBColorSpace", {"red:", "green:", "blue:", "alpha:"}},
    {"NSDeviceRGBColorSpace", {"red:", "green:", "blue:", "alpha:"}},
    {"NSDeviceCMYKColorSpace", {"cyan:", "magenta:", "yellow:", "black:", "alpha:"}},
    {"NSNamedColorSpace", {"catalog:", "name:"}},
};

const char *const ordinals[] = {"first", "second", "third", "fourth", "fifth"};

/// The archive is the text form behind this mark, whose number counts the versions of the form.
const QByteArray archiveMark = "GantrixColor1 ";

/// Also for what is no number at all.
double limited(double component) { return component > 0 ? std::min(component, 1.0) : 0; }

/// Other systems archive a plain colour as a property list that holds its components as one short text, after
/// the byte or three that say how long it is.
std::optional<Color> plainColorInKeyedArchive(const QByteArray &data)
{
    static const QRegularExpression components(R"((?:O\x10[\s\S]|[@-N])((?:[\d.]+ ){0,3}[\d.]+)\x00)");
    const bool isRGB = data.contains("NSRGB");
    if (!data.startsWith("bplist00") || !(isRGB || data.contains("NSWhite")) ||
        data.contains("NSCatalogName"))
        return std::nullopt;
    std::vector<double> numbers;
    const QString text = components.match(QString::fromLatin1(data.left(1 << 16))).captured(1);
    for (const QString &number : text.split(' ', Qt::SkipEmptyParts))
        numbers.push_back(number.toDouble());
    const size_t count = isRGB ? 4 : 2;
    if (numbers.size() == count - 1)
        numbers.push_back(1);
    if (numbers.size() != count)
        return std::nullopt;
    return Color(isRGB ? Color::CalibratedRGB : Color::CalibratedWhite, numbers);
}

} // namespace

Color::Color(Space space, const std::vector<double> &components) : space_(space)
{
    std::transform(components.begin(), components.end(), components_.begin(), limited);
}

Color::Color(const QString &catalog, const QString &name) : space_(Named), names_{catalog, name} {}

std::optional<Color::RGBA> Color::rgba() const
{
    const auto &c = components_;
    switch (space_) {
    case CalibratedWhite:
    case DeviceWhite:
        return RGBA{c[0], c[0], c[0], c[1]};
    case CalibratedRGB:
    case DeviceRGB:
        return RGBA{c[0], c[1], c[2], c[3]};
    case DeviceCMYK:
        return RGBA{(1 - c[0]) * (1 - c[3]), (1 - c[1]) * (1 - c[3]), (1 - c[2]) * (1 - c[3]), c[4]};
    case Named:
        break;
    }
    return std::nullopt;
}

QString Color::vxw_stringValue() const
{
    const SpaceText &space = spaces[space_];
    QString text = space.name;
    for (size_t i = 0; i < space.labels.size(); ++i) {
        text += ' ' + QString(space.labels[i]);
        text += space_ == Named ? names_[i] : QString::number(components_[i], 'f', 6);
    }
    return text;
}

std::optional<Color> Color::vxw_colorWithString(const QString &text)
{
    TextScanner scanner(text);
    const QString spaceName = scanner.scanLetters();
    const auto space = std::find_if(std::begin(spaces), std::end(spaces),
                                    [&](const SpaceText &known) { return spaceName == known.name; });
    if (space == std::end(spaces)) {
        logLine(spaceName.isEmpty() ? "failed to find a color space name"
                                    : formatted("unrecognized color space name: %@", spaceName));
        return std::nullopt;
    }

    Color color(Space(space - spaces), {});
    const auto readItem = [&](size_t i) {
        if (color.space_ == Named) {
            color.names_[i] = scanner.scanLetters();
            return !color.names_[i].isEmpty();
        }
        const std::optional<double> number = scanner.scanDouble();
        color.components_[i] = limited(number.value_or(0));
        return number.has_value();
    };
    for (size_t i = 0; i < space->labels.size(); ++i) {
        scanner.scanLiteral(space->labels[i]);
        if (!readItem(i)) {
            logLine(formatted("failed to find %@ %@ component", spaceName, ordinals[i]));
            return std::nullopt;
        }
    }
    return color;
}

QByteArray Color::vxw_archivedData() const { return archiveMark + vxw_stringValue().toUtf8(); }

std::optional<Color> Color::vxw_colorWithArchivedData(const QByteArray &data)
{
    if (!data.startsWith(archiveMark))
        return plainColorInKeyedArchive(data);
    return vxw_colorWithString(QString::fromUtf8(data.sliced(archiveMark.size())));
}

bool Color::vxw_isEqualToColor(const Color &other) const
{
    const std::optional<RGBA> one = rgba();
    const std::optional<RGBA> two = other.rgba();
    if (!one || !two)
        return false;
    const auto isNear = [](double a, double b) { return std::abs(a - b) <= 0.001; };
    return isNear(one->red, two->red) && isNear(one->green, two->green) && isNear(one->blue, two->blue) &&
           isNear(one->alpha, two->alpha);
}

Color Color::vxw_colorByMultiplyingAlphaBy(double factor) const
{
    const RGBA color = rgba().value_or(RGBA());
    return Color(CalibratedRGB, {color.red, color.green, color.blue, color.alpha * factor});
}
