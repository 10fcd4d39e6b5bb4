#include "Programming/Notes/ElementNote.h"

#include "Platform/Preferences.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"

#include <algorithm>
#include <cmath>

using namespace Platform;

const NotificationName ElementNoteChanged{"ElementNoteChanged"};

const Setting ElementNote::settings[] = {
    {.key = "TextData",
     .property = {},
     .field = {&ElementNote::storedText, &ElementNote::takeStoredText},
     .reading = Reading::Data},
    {.key = "Text",
     .property = {},
     .field = {&ElementNote::takePlainText},
     .reading = Reading::String,
     .written = false},
    {.property = "AttributedText",
     .field = {&ElementNote::textProperty, &ElementNote::changeAttributedTextTo}},
    {.key = "Offset",
     .property = {},
     .field = {&ElementNote::storedOffset, &ElementNote::changeOffsetTo},
     .reading = Reading::String},
    {.property = "Offset",
     .field = {&ElementNote::offsetProperty, &ElementNote::changeOffsetTo},
     .ownStep = true},
    {.key = "Visible", .field = &ElementNote::visible_},
    {.key = "BackgroundColorData",
     .property = "BackgroundColor",
     .field = &ElementNote::backgroundColor_,
     .sparse = true},
    {.key = "UseCustomBackgroundColor", .field = &ElementNote::useCustomBackgroundColor_},
    {.key = "DrawLeader", .field = &ElementNote::drawLeader_},
};

const HolderClass ElementNote::classObject{"ElementNote", &PropertyHolder::classObject, nullptr, settings,
                                           &ElementNoteChanged};

namespace
{

const char fontNameKey[] = "ElementNote_DefaultFontName";
const char fontSizeKey[] = "ElementNote_DefaultFontSize";
const char textColorKey[] = "ElementNote_DefaultTextColorData";
const char alignmentKey[] = "ElementNote_DefaultTextAlignment";

QByteArray archivedColor(quint32 rgb)
{
    return Color(Color::CalibratedRGB,
                 {(rgb >> 16) / 255.0, (rgb >> 8 & 0xFF) / 255.0, (rgb & 0xFF) / 255.0, 1})
        .vxw_archivedData();
}

/// The stored name of a font tells its weight and slant after its family.
QString faceOf(bool bold, bool italic)
{
    return bold || italic ? QString("-") + (bold ? "Bold" : "") + (italic ? "Italic" : "") : QString();
}

/// Older releases kept the style as a sample text. Its black meant "as the desktop has it".
void takeOverSampleText()
{
    const char sampleKey[] = "ElementNote_DefaultStyleData";
    const QVariant data = UserDefaults::value(sampleKey);
    if (!data.isValid())
        return;
    if (const auto sample = AttributedText::fromRTF(data.toByteArray()); sample && !sample->isEmpty()) {
        const TextStyle &style = sample->runs().first().style;
        QVariantMap values{{fontNameKey, style.fontName},
                           {fontSizeKey, style.fontSize},
                           {alignmentKey, int(style.alignment)}};
        if (const quint32 rgb = style.color.value_or(0))
            values[textColorKey] = archivedColor(rgb);
        for (const auto &[key, value] : values.asKeyValueRange())
            if (!UserDefaults::value(key).isValid())
                UserDefaults::setValue(key, value);
    }
    UserDefaults::setValue(sampleKey, {});
}

} // namespace

TextStyle ElementNote::attributesForNewNote()
{
    takeOverSampleText();
    TextStyle style;
    if (const QVariant name = UserDefaults::value(fontNameKey); isString(name))
        style.fontName = name.toString();
    for (const auto &[bold, italic] : {std::pair(true, true), {true, false}, {false, true}})
        if (const QString face = faceOf(bold, italic); style.fontName.endsWith(face)) {
            style.fontName.chop(face.size());
            style.bold = bold;
            style.italic = italic;
        }
    if (const auto size = doubleValue(UserDefaults::value(fontSizeKey)))
        style.setFontSize(*size);
    const auto color = Color::vxw_colorWithArchivedData(UserDefaults::value(textColorKey).toByteArray());
    if (const auto rgba = color ? color->rgba() : std::nullopt) {
        const auto byte = [](double component) { return quint32(std::lround(component * 255)); };
        style.color = byte(rgba->red) << 16 | byte(rgba->green) << 8 | byte(rgba->blue);
    }
    if (const auto alignment = unsignedIntValue(UserDefaults::value(alignmentKey));
        alignment && *alignment <= quint32(TextAlignment::Natural))
        style.alignment = TextAlignment(*alignment);
    return style;
}

void ElementNote::setAttributesForNewNote(const TextStyle &style)
{
    const auto storedForm = [](const TextStyle &each) {
        return QVariantMap{{fontNameKey, each.fontName + faceOf(each.bold, each.italic)},
                           {fontSizeKey, each.fontSize},
                           {textColorKey, each.color ? archivedColor(*each.color) : QVariant()},
                           {alignmentKey, int(each.alignment)}};
    };
    const QVariantMap before = storedForm(attributesForNewNote()), after = storedForm(style);
    for (const auto &[key, value] : after.asKeyValueRange())
        if (value != before[key])
            UserDefaults::setValue(key, value);
}

double ElementNote::defaultBackgroundAlpha()
{
    const double alpha = doubleValue(UserDefaults::value("ElementNote_DefaultBackgroundAlpha")).value_or(0.5);
    return std::isfinite(alpha) ? std::clamp(alpha, 0.0, 1.0) : 0.5;
}

std::optional<Color> ElementNote::customBackgroundColor() const
{
    return useCustomBackgroundColor_ ? Color::vxw_colorWithArchivedData(backgroundColor_) : std::nullopt;
}

QPointF ElementNote::originInWorkspace() const
{
    const auto block = element();
    return block ? block->locationInWorkspace() + block->defaultNoteOrigin() : QPointF();
}

void ElementNote::moveToLocationInWorkspace(const QPointF &location)
{
    setProperty(stringFromPoint(location - originInWorkspace()), "Offset");
}

void ElementNote::doMoveToLocationInWorkspace(const QPointF &location)
{
    doChange("Offset", stringFromPoint(location - originInWorkspace()));
}

void ElementNote::doApplyDefaultTextStyle()
{
    doChange("AttributedText", QVariant::fromValue(AttributedText(text_.string(), attributesForNewNote())));
}

void ElementNote::settingChanged(const Setting &)
{
    if (const auto block = element(); block && block->page())
        block->page()->flushPreview();
}

bool ElementNote::changeAttributedTextTo(const QVariant &value)
{
    static quint64 lastVersion = 0;
    const auto text = value.value<AttributedText>();
    if (text == text_)
        return false;
    text_ = text;
    textVersion_ = ++lastVersion;
    return true;
}

QVariant ElementNote::storedText() const
{
    return isEmpty() ? QVariant() : text_ == textAsRead_ ? textData_ : text_.rtf();
}

bool ElementNote::takeStoredText(const QVariant &value)
{
    const auto text = AttributedText::fromRTF(value.toByteArray());
    if (!text || !changeAttributedTextTo(QVariant::fromValue(*text)))
        return false;
    textData_ = value.toByteArray();
    textAsRead_ = text_;
    return true;
}

bool ElementNote::takePlainText(const QVariant &value)
{
    return isEmpty() && changeAttributedTextTo(QVariant::fromValue(AttributedText(value.toString(), {})));
}

QVariant ElementNote::offsetProperty() const { return stringFromPoint(offset_); }

bool ElementNote::changeOffsetTo(const QVariant &value)
{
    const QPointF offset = pointFromString(value.toString());
    return std::exchange(offset_, offset) != offset;
}
