#include "Editor/Inspector/Panels/KeyViews.h"

#include "Basics/CorvaneUndoManager.h"
#include "Editor/Capture/KeyCapture.h"
#include "Editor/Capture/KeysParentView.h"
#include "Editor/Forms/PropertiesController.h"
#include "Kit/Look.h"
#include "Programming/Output/SingleKeyElement.h"

#include <QBoxLayout>
#include <QDropEvent>
#include <QLabel>
#include <QPushButton>

using namespace Inspector;

namespace
{

void beginUndoStep() { CorvaneUndoManager::currentUndoManager()->clearLastTargetAndSelector(); }

/// A click on it leaves the keyboard where it is.
QPushButton *makePushButton(const QString &title)
{
    auto *button = new QPushButton(title);
    button->setAccessibleName(title);
    button->setFocusPolicy(Qt::TabFocus);
    button->setMinimumHeight(26);
    return button;
}

void showCapturing(QPushButton &button, bool isCapturing, const char *idleIcon)
{
    button.setCheckable(true);
    button.setChecked(isCapturing);
    button.setText(isCapturing ? localized("Stop") : localized("Capture"));
    button.setIcon(Look::listIcon(isCapturing ? "LiveEvents/Stop" : idleIcon));
}

class SingleKeyView : public ControlView
{
public:
    SingleKeyView(PropertiesController &controller, const Control &control) : ControlView(controller, control)
    {
        addMain(keys_);
        keys_->setAccessibleName(localized("Key"));
        auto *clear = makePushButton(localized("Clear"));
        auto *buttons = new QVBoxLayout;
        buttons->addWidget(captureButton_);
        buttons->addWidget(clear);
        layout_->addLayout(buttons, 1);
        keys_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        setFocusProxy(captureButton_);
        updateButton();

        connect(captureButton_, &QPushButton::clicked, this,
                [this] { capture_.isRunning() ? finishEditing() : beginCapture(); });
        connect(clear, &QPushButton::clicked, this, [this] { clearKeys(); });
        controller.setAcceptDrops(true);
        controller.installEventFilter(this);
    }

    void display(const QVariant &value) override
    {
        const auto key = SingleKeyEvent::eventsWithArray({value});
        keys_->displayKeyEventNumbers(key.empty() ? QVariantList() : pairOf(key.front()));
        keys_->setPlaceholderString(value.isValid() ? QString() : '<' + localized("Multiple Keys") + '>');
    }

    void beginCapture() override
    {
        clearKeys();
        capture_.start();
        updateButton();
    }

    void finishEditing() override
    {
        if (capture_.isRunning())
            capture_.stop();
        updateButton();
    }

private:
    static QVariantList pairOf(SingleKeyEvent key)
    {
        const auto number = [&](bool isPressed) {
            return SingleKeyEvent::numberFromUsage(key.usage(), key.usagePage(), isPressed,
                                                   key.keyboardLayoutType());
        };
        return {number(true), number(false)};
    }

    void hideEvent(QHideEvent *) override { finishEditing(); }
    void updateButton() { showCapturing(*captureButton_, capture_.isRunning(), "LiveEvents/Single"); }

    void clearKeys()
    {
        beginUndoStep();
        controller_.write(
            [](CorvaneElement &block) {
                block.restoreProperties({{"True Keys", QVariantList()}, {"False Keys", QVariantList()}});
            },
            this);
    }

    void setModifier(SingleKeyEvent key, bool isSet)
    {
        // In the order of their usages.
        constexpr const char *properties[] = {"ControlModifier", "ShiftModifier", "OptionModifier",
                                              "CommandModifier"};
        controller_.write([&](CorvaneElement &block) { block.doChange(properties[key.usage() % 4], isSet); },
                          this);
    }

    void setKey(SingleKeyEvent key)
    {
        controller_.write(
            [&](CorvaneElement &block) {
                static_cast<SingleKeyElement &>(block).doChangeBaseKeyEventsToNumberArray(pairOf(key));
            },
            this);
    }

    void captured(SingleKeyEvent key)
    {
        if (key.isModifier()) {
            setModifier(key, key.keyPressed());
        } else if (key.keyPressed()) {
            setKey(key);
            capture_.stopAfter(key);
            updateButton();
        }
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::DragEnter && event->type() != QEvent::DragMove &&
            event->type() != QEvent::Drop)
            return false;
        auto *drag = static_cast<QDropEvent *>(event);
        const auto keys = KeysParentView::draggedKeys(*drag->mimeData());
        drag->setDropAction(Qt::CopyAction);
        drag->setAccepted(!keys.empty());
        if (!keys.empty() && event->type() == QEvent::Drop)
            dropped(keys);
        return true;
    }

    /// Of a longer sequence, the first key that is no modifier counts.
    void dropped(const std::vector<SingleKeyEvent> &keys)
    {
        const auto key = std::ranges::find(keys, false, &SingleKeyEvent::isModifier);
        key == keys.end() ? setModifier(keys.front(), true) : setKey(*key);
    }

    KeysParentView *keys_ = new KeysParentView(KeysParentView::SingleKeypair);
    QPushButton *captureButton_ = makePushButton(localized("Capture"));
    KeyCapture capture_{KeyCapture::LiveEvents, [this](SingleKeyEvent key) { captured(key); }};
};

class KeystrokesView : public ControlView
{
public:
    KeystrokesView(PropertiesController &controller, const Control &control)
        : ControlView(controller, control)
    {
        for (Column &column : columns_) {
            const QString title = localized(column.title);
            auto *layout = new QVBoxLayout;
            layout->addWidget(new QLabel(localized("%@:", title)));
            layout->addWidget(column.keys);
            layout->addWidget(column.record);
            layout->addWidget(column.clear);
            layout_->addLayout(layout, 1);
            column.keys->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
            column.keys->setMinimumHeight(146);
            column.keys->setAccessibleName(title);
            column.record->setAccessibleName(localized("Capture %@", title));
            column.clear->setAccessibleName(localized("Clear %@", title));

            column.keys->keysDidChange = [this, &column] {
                writeKeys(column, column.keys->keyEventNumbers());
            };
            connect(column.record, &QPushButton::clicked, this,
                    [this, &column] { recordInto(recording_ == &column ? nullptr : &column); });
            connect(column.clear, &QPushButton::clicked, this, [this, &column] {
                recordInto(nullptr);
                writeKeys(column, {});
            });
        }
        setFocusProxy(columns_[0].keys);
        QMetaObject::invokeMethod(
            this,
            [this] {
                if (isVisible())
                    setFocus();
            },
            Qt::QueuedConnection);
        updateButtons();
    }

    void display(const QVariant &) override
    {
        for (const Column &column : columns_) {
            const QVariant keys = controller_.values().value(column.property);
            column.keys->displayKeyEventNumbers(keys.toList());
            column.keys->setPlaceholderString(keys.isValid() ? QString() : differingText());
        }
    }

    void finishEditing() override { recordInto(nullptr); }

    void updateToolTips(bool areWanted) override
    {
        wantsToolTips_ = areWanted;
        updateButtons();
    }

private:
    struct Column {
        const char *property;
        KnownText title;
        KnownText toolTip;
        KeysParentView *keys = new KeysParentView(KeysParentView::Sequence);
        QPushButton *record = makePushButton({});
        QPushButton *clear = makePushButton(localized("Clear"));
    };

    void hideEvent(QHideEvent *) override { finishEditing(); }

    /// Only the column that was edited: the blocks may differ in the other.
    void writeKeys(const Column &column, const QVariantList &keys)
    {
        if (!recording_)
            beginUndoStep();
        controller_.write([&](CorvaneElement &block) { block.doChange(column.property, keys); }, this);
    }

    /// All that is recorded into one block is one undo step.
    void recordInto(Column *column)
    {
        if (std::exchange(recording_, column) == column)
            return;
        beginUndoStep();
        column ? capture_.start() : capture_.stop();
        for (Column &each : columns_) {
            each.keys->setRecording(&each == column);
            each.keys->setEnabled(!column || &each == column);
        }
        if (column)
            column->keys->setFocus();
        updateButtons();
    }

    void updateButtons()
    {
        const auto tip = [this](KnownText text) { return wantsToolTips_ ? localized(text) : QString(); };
        for (const Column &column : columns_) {
            const bool isRecording = &column == recording_;
            showCapturing(*column.record, isRecording, "LiveEvents/Play");
            column.clear->setEnabled(!isRecording);
            column.keys->setToolTip(tip(column.toolTip));
            column.record->setToolTip(isRecording
                                          ? tip("Stop recording keystrokes typed on an actual keyboard")
                                          : tip("Start recording keystrokes typed on an actual keyboard"));
            column.clear->setToolTip(tip("Erase all keystrokes from the above column"));
        }
    }

    Column columns_[2] = {{"True Keys", "ON Keys",
                           "These keystrokes will be generated when the building block's input turns ON"},
                          {"False Keys", "OFF Keys",
                           "These keystrokes will be generated when the building block's input turns OFF"}};
    Column *recording_ = nullptr;
    bool wantsToolTips_ = false;
    KeyCapture capture_{KeyCapture::AllDevices,
                        [this](SingleKeyEvent key) { recording_->keys->record(key); }};
};

} // namespace

ControlView *KeyViews::singleKey(PropertiesController &controller, const Control &control)
{
    return new SingleKeyView(controller, control);
}

ControlView *KeyViews::keystrokes(PropertiesController &controller, const Control &control)
{
    return new KeystrokesView(controller, control);
}
