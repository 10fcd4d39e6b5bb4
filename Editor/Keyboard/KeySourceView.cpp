#include "Editor/Keyboard/KeySourceView.h"

#include "Basics/Localizers.h"
#include "Editor/Capture/KeysParentView.h"
#include "Editor/Transfer/BlockDrag.h"
#include "Kit/Drawing.h"
#include "Kit/Look.h"
#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Programming/Output/SingleKeyElement.h"

#include <QDrag>
#include <QMouseEvent>
#include <QPainter>

using namespace Platform;

KeySourceView::KeySourceView()
{
    setAccessibleName(localized("Keys"));
    setToolTip(localized("Drag keys to the inspector to configure a Keystrokes or Single Key building "
                         "block, or drag onto a page to create a new Single Key building block"));
    setMinimumSize(KeySource::basicSize * 0.75);
    for (const NotificationName &name :
         {KeyboardLayoutControllerKeyboardLayoutChanged, PrefsControllerPrefsChanged, Look::Changed})
        observations_.observe(name, [this](const Notification &) { buildKeySources(); });
    buildKeySources();
}

void KeySourceView::buildKeySources()
{
    keyArray_ = KeySource::keysOf(CorvanePrefs::sharedPrefs().keystrokesKeyboardLayout);
    picture_ = {};
    update();
}

/// Windows can't be held to a shape here, so the keyboard keeps its own, in the middle.
QTransform KeySourceView::fromKeyboard() const
{
    const QSizeF basic = KeySource::basicSize;
    QSizeF shown = basic.scaled(size(), Qt::KeepAspectRatio);
    if (shown.width() > basic.width() && shown.width() < basic.width() + 10)
        shown = basic;
    const double scale = shown.width() / basic.width();
    return {scale,
            0,
            0,
            scale,
            std::floor((width() - shown.width()) / 2),
            std::floor((height() - shown.height()) / 2)};
}

const KeySource *KeySourceView::keyAt(const QPointF &point) const
{
    const QPointF place = fromKeyboard().inverted().map(point);
    const auto key =
        std::ranges::find_if(keyArray_, [&](const KeySource &each) { return each.containsPoint(place); });
    return key == keyArray_.end() ? nullptr : &*key;
}

void KeySourceView::paintEvent(QPaintEvent *)
{
    const qreal scale = devicePixelRatioF();
    if (picture_.devicePixelRatio() != scale || picture_.deviceIndependentSize().toSize() != size())
        picture_ = Drawing::picture(size(), scale, [this](QPainter &painter) {
            painter.setTransform(fromKeyboard(), true);
            for (const KeySource &key : keyArray_)
                key.draw(painter);
        });
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());
    painter.drawImage(0, 0, picture_);
}

QMimeData *KeySourceView::dataFor(const KeySource &key, Qt::KeyboardModifiers held)
{
    QVariantList downs, ups;
    const auto add = [&](const QVariantList &pair) {
        if (downs.contains(pair.first()))
            return;
        downs.append(pair.first());
        ups.prepend(pair.last());
    };
    constexpr std::pair<Qt::KeyboardModifier, quint16> modifiers[] = {{Qt::ShiftModifier, 0xE1},
                                                                      {Qt::ControlModifier, 0xE0},
                                                                      {Qt::AltModifier, 0xE2},
                                                                      {Qt::MetaModifier, 0xE3}};
    for (const auto &[modifier, usage] : modifiers)
        if (held & modifier)
            add(KeySource{{}, usage, SingleKeyEvent::keyboardPage, key.keyboard}.eventNumberArray());
    add(key.eventNumberArray());

    const ElementClass &block = SingleKeyElement::classObject;
    const QVariantMap properties{{"UserVisibleType", block.elementUserVisibleType()},
                                 {"Type", block.type},
                                 {"True Keys", downs},
                                 {"False Keys", ups}};
    return BlockDrag::dataWith({{EventNumberArrayPboardType, key.eventNumberArray()},
                                {BlockDrag::newActionElementProperties, properties}});
}

void KeySourceView::mousePressEvent(QMouseEvent *event)
{
    mouseDownLocation_ = event->button() == Qt::LeftButton ? std::optional(event->position()) : std::nullopt;
}

void KeySourceView::mouseMoveEvent(QMouseEvent *event)
{
    if (!mouseDownLocation_)
        return;
    if (const QPointF way = event->position() - *mouseDownLocation_;
        std::abs(way.x()) <= 2 && std::abs(way.y()) <= 2)
        return;
    const KeySource *key = keyAt(*std::exchange(mouseDownLocation_, {}));
    if (!key)
        return;
    auto *drag = new QDrag(this); // Qt deletes it when the drag has ended
    drag->setMimeData(dataFor(*key, event->modifiers()));
    drag->setPixmap(KeysParentView::dragImage(key->eventNumberArray(), devicePixelRatioF()));
    drag->setHotSpot(QRectF({}, drag->pixmap().deviceIndependentSize()).center().toPoint());
    drag->exec(Qt::CopyAction);
}
