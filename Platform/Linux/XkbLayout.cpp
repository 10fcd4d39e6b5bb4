#include "Platform/Linux/XkbLayout.h"

#include "Platform/Linux/LinuxKeyCodes.h"

#include <QFile>
#include <QMap>
#include <QRegularExpression>

#include <algorithm>

#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbregistry.h>

namespace Platform
{

namespace
{

using Data = KeyboardLayoutData;
template <class Type>
using Handle = std::unique_ptr<Type, void (*)(Type *)>;

/// Never null: where the system has no layouts, only keymaps can't be had.
Handle<xkb_context> newContext()
{
    Handle<xkb_context> context(xkb_context_new(XKB_CONTEXT_NO_DEFAULT_INCLUDES), xkb_context_unref);
    xkb_context_include_path_append_default(context.get());
    return context;
}

quint32 keyOf(size_t virtualKeyCode)
{
    const quint16 code = linuxKeyCode(quint16(virtualKeyCode));
    return code ? code + 8U : 0;
}

bool isDeadKey(xkb_keysym_t symbol) { return symbol >= XKB_KEY_dead_grave && symbol <= XKB_KEY_dead_greek; }
bool isKeypadKey(xkb_keysym_t symbol) { return symbol >= XKB_KEY_KP_Space && symbol <= XKB_KEY_KP_Equal; }

QString textOf(xkb_keysym_t symbol)
{
    const char32_t character = xkb_keysym_to_utf32(symbol);
    return character ? QString::fromUcs4(&character, 1) : QString();
}

/// What two keys pressed one after another type, by the user's compose rules.
class Composer
{
public:
    Composer()
        : table_(xkb_compose_table_new_from_locale(context_.get(), locale(), XKB_COMPOSE_COMPILE_NO_FLAGS),
                 xkb_compose_table_unref),
          state_(table_ ? xkb_compose_state_new(table_.get(), XKB_COMPOSE_STATE_NO_FLAGS) : nullptr,
                 xkb_compose_state_unref)
    {
    }

    QString compose(xkb_keysym_t first, xkb_keysym_t second) const
    {
        if (!state_)
            return {};
        xkb_compose_state_reset(state_.get());
        xkb_compose_state_feed(state_.get(), first);
        xkb_compose_state_feed(state_.get(), second);
        if (xkb_compose_state_get_status(state_.get()) != XKB_COMPOSE_COMPOSED)
            return {};
        char text[64];
        xkb_compose_state_get_utf8(state_.get(), text, sizeof(text));
        return QString::fromUtf8(text);
    }

private:
    static const char *locale()
    {
        for (const char *name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
            const char *value = std::getenv(name);
            if (value && *value)
                return QLatin1StringView(value).contains(QLatin1Char('.')) ? value : "en_US.UTF-8";
        }
        return "en_US.UTF-8";
    }

    Handle<xkb_context> context_ = newContext();
    Handle<xkb_compose_table> table_;
    Handle<xkb_compose_state> state_;
};

/// Makes the tables of a layout one by one, and then works out what the dead keys among them do.
class Builder
{
public:
    explicit Builder(const XkbKeymap &keymap) : keymap_(keymap) { data_.name = keymap.name; }

    Data build()
    {
        const quint32 levelThree = findLevelThree();
        if (!(keymap_.modifiersOfKey(keyOf(data_.shiftKey)) & XkbKeymap::Shift))
            data_.shiftKey = rightShift; // the left one may change the layout
        data_.tables.emplace_back();     // keys with control type nothing
        for (quint8 modifiers = 0; modifiers < Data::modifierBytes; ++modifiers) {
            if (!(modifiers & Data::Control))
                data_.tableOfModifiers[modifiers] =
                    tableFor((modifiers & Data::Shift ? quint32(XkbKeymap::Shift) : 0) |
                             (modifiers & Data::CapsLock ? quint32(XkbKeymap::Lock) : 0) |
                             (modifiers & Data::Option ? levelThree : 0));
        }
        addCompositions();
        return std::move(data_);
    }

private:
    static constexpr quint16 rightShift = 0x3C, rightAlt = 0x3D;

    /// The modifiers of the key that gives a third character to the others: the right Alt key, if it is one.
    quint32 findLevelThree()
    {
        quint32 modifiers = 0;
        for (quint16 keyCode = 0; keyCode < Data::keyCodes; ++keyCode) {
            const quint32 key = keyOf(keyCode);
            if (key && keymap_.symbol(key, 0) == XKB_KEY_ISO_Level3_Shift &&
                (!modifiers || keyCode == rightAlt)) {
                data_.optionKey = keyCode;
                modifiers = keymap_.modifiersOfKey(key);
            }
        }
        return modifiers;
    }

    quint8 tableFor(quint32 modifiers)
    {
        const auto known = std::ranges::find(modifiersOfTables_, modifiers);
        if (known == modifiersOfTables_.end()) {
            modifiersOfTables_.push_back(modifiers);
            data_.tables.push_back(makeTable(modifiers));
            return quint8(data_.tables.size() - 1);
        }
        return quint8(known - modifiersOfTables_.begin() + 1);
    }

    Data::KeyTable makeTable(quint32 modifiers)
    {
        Data::KeyTable table;
        for (size_t keyCode = 0; keyCode < table.size(); ++keyCode) {
            const quint32 key = keyOf(keyCode);
            const xkb_keysym_t symbol = key ? keymap_.symbol(key, modifiers) : XKB_KEY_NoSymbol;
            if (isDeadKey(symbol))
                table[keyCode].deadKeyState = stateOf(symbol);
            else
                table[keyCode].text = textOf(symbol);
            table[keyCode].isOnKeypad = isKeypadKey(symbol);
        }
        return table;
    }

    int stateOf(xkb_keysym_t deadKey)
    {
        auto known = std::ranges::find(deadKeys_, deadKey);
        if (known == deadKeys_.end())
            known = deadKeys_.insert(known, deadKey);
        return int(known - deadKeys_.begin()) + 1;
    }

    void addCompositions()
    {
        const Composer composer;
        for (const xkb_keysym_t deadKey : deadKeys_) {
            const QString alone = composer.compose(deadKey, deadKey);
            data_.terminators.push_back(alone.isEmpty() ? composer.compose(deadKey, XKB_KEY_space) : alone);
        }
        for (size_t number = 0; number < modifiersOfTables_.size(); ++number) {
            for (size_t keyCode = 0; keyCode < Data::keyCodes; ++keyCode) {
                Data::Key &key = data_.tables[number + 1][keyCode];
                if (!key.isOnKeypad && (key.deadKeyState || !key.text.isEmpty()))
                    compose(composer, keymap_.symbol(keyOf(keyCode), modifiersOfTables_[number]), key);
            }
        }
    }

    void compose(const Composer &composer, xkb_keysym_t symbol, Data::Key &key) const
    {
        for (size_t i = 0; i < deadKeys_.size(); ++i) {
            const QString text = composer.compose(deadKeys_[i], symbol);
            if (!text.isEmpty())
                key.compositions.push_back({int(i) + 1, text});
        }
    }

    const XkbKeymap &keymap_;
    Data data_;
    std::vector<quint32> modifiersOfTables_; ///< from table 1 on
    std::vector<xkb_keysym_t> deadKeys_;     ///< from state 1 on
};

/// Such settings as XKBLAYOUT="de", from the files in which the distributions keep them.
QMap<QByteArray, QByteArray> systemSettings()
{
    QMap<QByteArray, QByteArray> settings;
    for (const char *path : {"/etc/vconsole.conf", "/etc/default/keyboard"}) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            continue;
        while (!file.atEnd()) {
            const QByteArray line = file.readLine().trimmed();
            if (const qsizetype equals = line.indexOf('='); equals > 0)
                settings[line.first(equals)] = line.sliced(equals + 1).replace('"', "").replace('\'', "");
        }
    }
    return settings;
}

std::shared_ptr<const KeyboardLayoutData> layoutWithRules(const xkb_rule_names &names)
{
    const auto context = newContext();
    const Handle<xkb_keymap> keymap(
        xkb_keymap_new_from_names(context.get(), &names, XKB_KEYMAP_COMPILE_NO_FLAGS), xkb_keymap_unref);
    return keymap ? layoutAtPlace(keymap.get(), 0) : nullptr;
}

} // namespace

KeyboardLayoutData layoutOfKeymap(const XkbKeymap &keymap) { return Builder(keymap).build(); }

QString composedText(xkb_keysym_t deadKey, xkb_keysym_t next)
{
    static const Composer composer;
    return isDeadKey(deadKey) ? composer.compose(deadKey, next) : QString();
}

std::optional<XkbNames> XkbNames::ofDescription(const QString &description)
{
    const Handle<rxkb_context> context(rxkb_context_new(RXKB_CONTEXT_LOAD_EXOTIC_RULES),
                                       [](rxkb_context *used) { rxkb_context_unref(used); });
    if (!context || !rxkb_context_parse_default_ruleset(context.get()))
        return {};
    for (rxkb_layout *layout = rxkb_layout_first(context.get()); layout; layout = rxkb_layout_next(layout))
        if (description == rxkb_layout_get_description(layout))
            return XkbNames{rxkb_layout_get_name(layout), rxkb_layout_get_variant(layout), {}};
    return {};
}

std::shared_ptr<const KeyboardLayoutData> layoutWithNames(const XkbNames &names)
{
    // The library makes paths of them, and would wait for ever for what lies elsewhere and is no file.
    static const QRegularExpression leadsElsewhere("^/|\\.\\.|[^\\w/.-]");
    for (const QByteArray &name : {names.layout, names.variant})
        if (QString::fromUtf8(name).contains(leadsElsewhere))
            return nullptr;
    const char *options = names.options.isEmpty() ? nullptr : names.options.constData();
    return layoutWithRules({nullptr, nullptr, names.layout.constData(), names.variant.constData(), options});
}

std::shared_ptr<xkb_keymap> keymapOfText(const QByteArray &text)
{
    if (text.isEmpty())
        return nullptr;
    // Such a text is complete. It gets no folder from which it could include something else.
    const Handle<xkb_context> context(xkb_context_new(XKB_CONTEXT_NO_DEFAULT_INCLUDES), xkb_context_unref);
    xkb_keymap *keymap = xkb_keymap_new_from_string(context.get(), text.constData(),
                                                    XKB_KEYMAP_FORMAT_TEXT_V1, XKB_KEYMAP_COMPILE_NO_FLAGS);
    return {keymap, xkb_keymap_unref};
}

QStringList layoutNames(xkb_keymap *keymap)
{
    QStringList names;
    for (quint32 place = 0; place < xkb_keymap_num_layouts(keymap); ++place)
        names.append(QString::fromUtf8(xkb_keymap_layout_get_name(keymap, place)));
    return names;
}

std::shared_ptr<const KeyboardLayoutData> layoutAtPlace(xkb_keymap *keymap, quint32 place)
{
    const auto newState = [&] {
        Handle<xkb_state> state(xkb_state_new(keymap), xkb_state_unref);
        xkb_state_update_mask(state.get(), 0, 0, 0, 0, 0, place);
        return state;
    };
    const Handle<xkb_state> state = newState();
    return std::make_shared<KeyboardLayoutData>(layoutOfKeymap({
        .name = QString::fromUtf8(xkb_keymap_layout_get_name(keymap, place)),
        .symbol =
            [&](quint32 key, quint32 modifiers) {
                xkb_state_update_mask(state.get(), modifiers, 0, 0, 0, 0, place);
                return xkb_state_key_get_one_sym(state.get(), key);
            },
        .modifiersOfKey =
            [&](quint32 key) {
                const Handle<xkb_state> pressed = newState();
                xkb_state_update_key(pressed.get(), key, XKB_KEY_DOWN);
                return xkb_state_serialize_mods(pressed.get(), XKB_STATE_MODS_DEPRESSED);
            },
    }));
}

std::shared_ptr<const KeyboardLayoutData> layoutOfSystem()
{
    // Without names the environment decides, and then the library.
    const auto settings = systemSettings();
    if (settings["XKBLAYOUT"].isEmpty() || qEnvironmentVariableIsSet("XKB_DEFAULT_LAYOUT"))
        return layoutWithRules({});
    return layoutWithRules({nullptr, settings["XKBMODEL"].constData(), settings["XKBLAYOUT"].constData(),
                            settings["XKBVARIANT"].constData(), settings["XKBOPTIONS"].constData()});
}

} // namespace Platform
