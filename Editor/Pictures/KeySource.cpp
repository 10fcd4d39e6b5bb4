#include "Editor/Pictures/KeySource.h"

#include "Kit/Look.h"
#include "Programming/Output/SingleKeyEvent.h"

#include <QApplication>
#include <QPainter>
#include <QPainterPath>

namespace
{

constexpr quint16 keyboardPage = SingleKeyEvent::keyboardPage, consumerPage = SingleKeyEvent::consumerPage;
constexpr quint16 returnKey = 0x28;

/// Keys of one size side by side. The place is the first one's lower left corner, from that of the picture.
struct Run {
    int y, x;
    std::vector<quint16> usages;
    int width = 19, height = 19;
    quint16 usagePage = keyboardPage;
};
using Runs = std::vector<Run>;
constexpr int functionRow = 111;

const Runs commonKeys{
    {functionRow,
     10,
     {0x29, 0x3A, 0x3B, 0x3C, 0x3D, 0x3E, 0x3F, 0x40, 0x41, 0x42, 0x43, 0x44, 0x45, 0x68, 0x69}},
    {functionRow, 327, {0x6A, 0x6B, 0x6C}},
    {functionRow, 405, {0xE2, 0xEA, 0xE9, 0xB8}, 19, 19, consumerPage},
    {89, 30, {0x1E, 0x1F, 0x20, 0x21, 0x22, 0x23, 0x24, 0x25, 0x26, 0x27, 0x2D, 0x2E}},
    {69, 10, {0x2B}, 29},
    {69, 40, {0x14, 0x1A, 0x08, 0x15, 0x17, 0x1C, 0x18, 0x0C, 0x12, 0x13, 0x2F, 0x30}},
    {49, 45, {0x04, 0x16, 0x07, 0x09, 0x0A, 0x0B, 0x0D, 0x0E, 0x0F, 0x33, 0x34}},
    {89, 327, {0x49, 0x4A, 0x4B}},
    {69, 327, {0x4C, 0x4D, 0x4E}},
    {29, 347, {0x52}},
    {9, 327, {0x50, 0x51, 0x4F}},
    {89, 405, {0x53, 0x67, 0x54, 0x55}},
    {69, 405, {0x5F, 0x60, 0x61, 0x56}},
    {49, 405, {0x5C, 0x5D, 0x5E, 0x57}},
    {29, 405, {0x59, 0x5A, 0x5B}},
    {9, 445, {0x63}},
    {9, 465, {0x58}, 19, 39},
    {functionRow, 498, {0x30}, 19, 19, consumerPage},
    {69, 498, {0x173}, 19, 19, consumerPage},
    {49, 498, {0x174}, 19, 19, consumerPage},
    {9, 498, {0x65}},
};

const std::vector<quint16> lowestLetters{0x1D, 0x1B, 0x06, 0x19, 0x05, 0x11, 0x10, 0x36, 0x37, 0x38};

const Runs ansiAndISOKeys{
    {89, 10, {0x35}},     {89, 270, {0x2A}, 39},
    {49, 10, {0x39}, 34}, {9, 10, {0xE0, 0xE2, 0xE3}, 25},
    {9, 88, {0x2C}, 143}, {9, 232, {0xE7, 0xE6, 0xE4}, 25},
    {9, 405, {0x62}, 39},
};

const Runs ansiKeys{
    {69, 280, {0x31}, 29},   {49, 265, {returnKey}, 44}, {29, 10, {0xE1}, 44},
    {29, 55, lowestLetters}, {29, 255, {0xE5}, 54},
};

const Runs isoKeys{
    {49, 265, {0x32}}, {49, 280, {returnKey}, 29, 39}, {29, 10, {0xE1}, 29},
    {29, 40, {0x64}},  {29, 60, lowestLetters},        {29, 260, {0xE5}, 49},
};

const Runs jisKeys{
    {89, 10, {0x35}},     {89, 270, {0x89, 0x2A}},   {49, 265, {0x32}},    {49, 280, {returnKey}, 29, 39},
    {29, 10, {0xE1}, 44}, {29, 55, lowestLetters},   {29, 255, {0x87}},    {29, 275, {0xE5}, 34},
    {49, 10, {0xE0}, 34}, {9, 10, {0xE2, 0xE3}, 25}, {9, 62, {0x2C}, 150}, {9, 213, {0xE7, 0xE6}, 25},
    {9, 265, {0x39}, 44}, {9, 405, {0x62, 0x85}},
};

/// The drawing on a key that bears one.
const char *signOf(const KeySource &key)
{
    if (key.usagePage == keyboardPage)
        return key.usage == 0x65 ? "Keyboard/Application" : nullptr;
    static const std::map<quint16, const char *> signs{
        {0x30, "Keyboard/Power"},          {0xB8, "Keyboard/Eject"},      {0xE2, "Keyboard/VolumeMute"},
        {0xE9, "Keyboard/VolumeUp"},       {0xEA, "Keyboard/VolumeDown"}, {0x173, "Keyboard/BrightnessUp"},
        {0x174, "Keyboard/BrightnessDown"}};
    return signs.at(key.usage);
}

QColor capColor(float shareOfAccent)
{
    const QColor base = Look::color("Keyboard/KeyBackground");
    const QColor accent = QApplication::palette().color(QPalette::Active, QPalette::Highlight);
    return QColor::fromRgbF(std::lerp(base.redF(), accent.redF(), shareOfAccent),
                            std::lerp(base.greenF(), accent.greenF(), shareOfAccent),
                            std::lerp(base.blueF(), accent.blueF(), shareOfAccent));
}

} // namespace

std::vector<KeySource> KeySource::keysOf(quint32 keyboard)
{
    std::vector<KeySource> keys;
    const auto add = [&](const Runs &runs) {
        for (const Run &run : runs) {
            QRectF place(run.x, basicSize.height() - run.y - run.height, run.width, run.height);
            for (const quint16 each : run.usages) {
                keys.push_back({place, each, run.usagePage, keyboard});
                place.translate(run.width + 1, 0);
            }
        }
    };
    add(commonKeys);
    if (keyboard != CorvanePrefs::JIS)
        add(ansiAndISOKeys);
    add(keyboard == CorvanePrefs::JIS ? jisKeys : keyboard == CorvanePrefs::ISO ? isoKeys : ansiKeys);
    return keys;
}

bool KeySource::containsPoint(const QPointF &point) const
{
    return point.x() >= bounds.left() && point.x() < bounds.right() && point.y() >= bounds.top() &&
           point.y() < bounds.bottom();
}

QVariantList KeySource::eventNumberArray() const
{
    return {SingleKeyEvent::numberFromUsage(usage, usagePage, true, keyboard),
            SingleKeyEvent::numberFromUsage(usage, usagePage, false, keyboard)};
}

QString KeySource::title() const
{
    if (signOf(*this))
        return {};
    // A cap has room for more than a block's face.
    return usage == 0x49 ? "Insert" : SingleKeyEvent::keySourceStringForUsage(usage, usagePage);
}

bool KeySource::isTallReturn() const { return usage == returnKey && bounds.height() > 19; }

QMarginsF KeySource::titleInsets() const
{
    if (isTallReturn())
        return {7, 2, 2, 2};
    const bool isFunctionKey =
        usagePage == keyboardPage && bounds.bottom() == basicSize.height() - functionRow;
    return isFunctionKey ? QMarginsF(1, 4, 1, 4) : QMarginsF(2, 2, 2, 2);
}

void KeySource::drawBackground(QPainter &painter) const
{
    const QRectF cap = bounds.adjusted(0.5, 0.5, -0.5, -0.5);
    QPainterPath shape;
    shape.setFillRule(Qt::WindingFill);
    if (isTallReturn()) { // its lower half leaves room for the key beside it
        shape.addRoundedRect(cap.adjusted(0, 0, 0, -20), 3, 3);
        shape.addRoundedRect(cap.adjusted(5, 0, 0, 0), 3, 3);
        return painter.fillPath(shape, capColor(0.05f));
    }
    shape.addRoundedRect(cap, 3, 3);
    painter.fillPath(shape, capColor(0.05f));
    painter.setPen(capColor(0.15f));
    painter.drawRoundedRect(bounds.adjusted(1, 1, -1, -1), 2.5, 2.5);
}

void KeySource::draw(QPainter &painter) const
{
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    drawBackground(painter);
    const QRectF room = bounds - titleInsets();
    const QColor ink = Look::color("Keyboard/KeyTitle");
    if (const char *sign = signOf(*this)) {
        const QPixmap icon = Look::tintedIcon(sign, ink, int(room.height()), painter.deviceTransform().m11());
        painter.drawPixmap(room, icon, icon.rect());
    } else if (const QString text = title(); !text.isEmpty()) {
        QFont font = QApplication::font();
        font.setPixelSize(64);
        font.setBold(true);
        const QSizeF size = QFontMetricsF(font).size(Qt::TextSingleLine, text);
        // Words are all as high as those of the function keys, unless their key is too narrow.
        const double height = std::min(room.height(), text.size() > 1 ? 11.0 : 15.0);
        const double scale = std::min(height / size.height(), room.width() / size.width());
        painter.translate(room.center());
        painter.scale(scale, scale);
        painter.setFont(font);
        painter.setPen(ink);
        painter.drawText(QRectF(), Qt::AlignCenter | Qt::TextDontClip | Qt::TextSingleLine, text);
    }
    painter.restore();
}
