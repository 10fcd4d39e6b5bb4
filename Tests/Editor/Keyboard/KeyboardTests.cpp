#include "Editor/Capture/KeysParentView.h"
#include "Editor/Inspector/InspectorWindow.h"
#include "Editor/Keyboard/KeySourceView.h"
#include "Editor/Keyboard/KeyboardController.h"
#include "Editor/Transfer/BlockTransfer.h"

#include <QMimeData>

using namespace Platform;

using Keystrokes = InspectorWindow;

TEST_F(Keystrokes, EachKeyboardHasItsKeysOnceAndThePaletteFollowsTheSetting)
{
    const struct {
        quint32 keyboard;
        size_t count;
        quint16 besideLeftShift, underReturnsRim;
    } cases[] = {
        {CorvanePrefs::ISO, 115, 0x64, 0x32}, {CorvanePrefs::JIS, 116, 0xE1, 0x32}, {7, 114, 0xE1, 0x28}};
    takeSheetPalette();
    QList<QPixmap> pictures;
    KeySourceView view;
    view.resize(1050, 380); // twice the size, with 50 to spare above and below
    const auto usageAt = [&](double x, double y) {
        const KeySource *key = view.keyAt({2 * x, 50 + 2 * y});
        return key ? key->usage : 0;
    };
    for (const auto &each : cases) {
        CorvanePrefs::sharedPrefs().keystrokesKeyboardLayout = each.keyboard;
        post(PrefsControllerPrefsChanged);
        std::set<std::pair<quint16, quint16>> usages;
        for (const KeySource &key : KeySource::keysOf(each.keyboard)) {
            EXPECT_TRUE(SingleKeyEvent(key.eventNumberArray().first().toUInt()).task()) << key.usage;
            usages.insert({key.usagePage, key.usage});
            EXPECT_EQ(usageAt(key.bounds.center().x(), key.bounds.center().y()), key.usage);
        }
        EXPECT_EQ(usages.size(), each.count);
        EXPECT_EQ(usageAt(15, 15), 0x29);
        EXPECT_EQ(usageAt(15, 40), 0x35);
        EXPECT_EQ(usageAt(45, 100), each.besideLeftShift);
        EXPECT_EQ(usageAt(282, 80), each.underReturnsRim);
        EXPECT_EQ(usageAt(318, 80), 0);
        pictures << view.grab();
    }
    saveSheet("Keystrokes", pictures);
}

TEST_F(Keystrokes, APageGetsTheKeyWithTheHeldModifiersAndAnInspectorTheKeyAlone)
{
    constexpr quint32 down = 1 << 16, iso = 1 << 19, jis = 1 << 18, consumer = 1 << 17;
    const struct {
        KeySource key;
        Qt::KeyboardModifiers held;
        std::vector<quint32> keys;
    } cases[] = {
        {{{}, 0x16, 7, CorvanePrefs::ISO}, Qt::ControlModifier, {0xE0 | iso, 0x16 | iso}},
        {{{}, 0x04, 7, CorvanePrefs::ANSI},
         Qt::MetaModifier | Qt::AltModifier | Qt::ControlModifier | Qt::ShiftModifier,
         {0xE1, 0xE0, 0xE2, 0xE3, 0x04}},
        {{{}, 0xE1, 7, CorvanePrefs::ANSI}, Qt::ShiftModifier, {0xE1}},
        {{{}, 0xE2, 12, CorvanePrefs::JIS}, Qt::AltModifier, {0xE2 | jis, 0xE2 | consumer | jis}},
    };
    const Item single = make("SingleKeyElement");
    select({single});
    for (const auto &[key, held, keys] : cases) {
        QVariantList downs, ups;
        for (const quint32 each : keys) {
            downs.append(each | down);
            ups.prepend(each);
        }
        const std::unique_ptr<QMimeData> data(KeySourceView::dataFor(key, held));
        const IncomingBlocks incoming = IncomingBlocks::fromDrag(*data);
        ASSERT_FALSE(incoming.isEmpty());
        const QVariantMap block = incoming.blocks().front()->dictRepresentation();
        EXPECT_EQ(block["Type"], "SingleKey");
        EXPECT_TRUE(areEqual(block["True Keys"], downs)) << key.usage;
        EXPECT_TRUE(areEqual(block["False Keys"], ups)) << key.usage;

        const auto alone = KeysParentView::draggedKeys(*data);
        ASSERT_EQ(alone.size(), 2u);
        EXPECT_EQ(alone[0].numberRepresentation(), keys.back() | down);
        EXPECT_EQ(alone[1].numberRepresentation(), keys.back());
    }
}

TEST_F(Keystrokes, ThePanelsOpenThePalette)
{
    KeyboardController palette(&window);
    for (const char *className : {"SingleKeyElement", "KeyboardKeysElement"}) {
        EXPECT_TRUE(palette.isHidden());
        select({make(className)});
        control<QPushButton>("Keystrokes Palette").click();
        EXPECT_TRUE(palette.isVisible());
        palette.close();
    }
}
