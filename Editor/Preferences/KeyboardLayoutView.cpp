#include "Editor/Preferences/KeyboardLayoutView.h"

#include "Basics/CorvanePrefs.h"
#include "Editor/Pictures/KeySource.h"
#include "Kit/Drawing.h"
#include "Kit/ImageAdditions.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"

#include <QPainter>
#include <QRadioButton>

namespace
{

constexpr struct {
    CorvanePrefs::KeyboardLayout code;
    KnownText title;
} keyboards[] = {{CorvanePrefs::ANSI, "ANSI"}, {CorvanePrefs::ISO, "ISO"}, {CorvanePrefs::JIS, "JIS"}};

/// Those that some other keyboard has in another size, or not at all.
std::vector<KeySource> tellingKeysOf(quint32 keyboard)
{
    std::vector<KeySource> keys = KeySource::keysOf(keyboard);
    std::erase_if(keys, [](const KeySource &key) {
        const auto isAlike = [&](const KeySource &other) {
            return other.usage == key.usage && other.bounds.size() == key.bounds.size();
        };
        return std::ranges::all_of(keyboards, [&](const auto &each) {
            return std::ranges::any_of(KeySource::keysOf(each.code), isAlike);
        });
    });
    return keys;
}

class KeyboardPicture : public QAbstractButton
{
public:
    explicit KeyboardPicture(quint32 keyboard) : keyboard_(keyboard)
    {
        setFixedSize(KeySource::basicSize * shrink);
    }

private:
    static constexpr double shrink = 0.8;

    QImage pictureOf(const std::vector<KeySource> &keys) const
    {
        return Drawing::picture(size(), devicePixelRatioF(), [&](QPainter &painter) {
            painter.scale(shrink, shrink);
            for (const KeySource &key : keys)
                key.draw(painter);
        });
    }

    void paintEvent(QPaintEvent *) override
    {
        const auto make = [this] {
            const QImage whole = imageByOverlayingOntoColor(pictureOf(KeySource::keysOf(keyboard_)),
                                                            Look::color("Keyboard/PreferencesBackground"),
                                                            Look::isDark() ? 0.35 : 0.6);
            return imageByOverlaying(whole, pictureOf(tellingKeysOf(keyboard_)),
                                     palette().color(QPalette::Active, QPalette::Highlight), 0.75);
        };
        QPainter(this).drawImage(
            0, 0, Drawing::cached(QString("keyboard %1").arg(keyboard_), devicePixelRatioF(), make));
    }

    const quint32 keyboard_;
};

} // namespace

KeyboardLayoutView::KeyboardLayoutView(PropertiesController &controller, const Forms::Control &control)
    : ControlView(controller, control)
{
    using namespace Layout;
    QBoxLayout *rows = column();
    for (const auto &[code, title] : keyboards) {
        auto *choice = Widgets::button<QRadioButton>(localized(title));
        choices_.addButton(choice, int(code));
        auto *picture = new KeyboardPicture(code);
        Widgets::prepareButton(*picture, localized("%@ Keyboard", choice->text()), [=] { choice->click(); },
                               {});
        picture->setFocusPolicy(Qt::NoFocus);
        picture->setFocusProxy(choice);
        picture->setMinimumSize(picture->maximumSize());
        add(*rows, {row({growing(choice), picture})});
    }
    addMain(widgetOf(rows));
    connect(&choices_, &QButtonGroup::idClicked, this, [this](int code) { write(quint32(code)); });
}

void KeyboardLayoutView::display(const QVariant &value)
{
    QAbstractButton *chosen = choices_.button(value.toInt());
    (chosen ? chosen : choices_.button(CorvanePrefs::ANSI))->setChecked(true);
}
