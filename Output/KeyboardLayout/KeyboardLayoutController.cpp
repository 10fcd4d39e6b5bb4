#include "Output/KeyboardLayout/KeyboardLayoutController.h"

#include "Basics/CorvanePrefs.h"

#include "Platform/Machine.h"

using namespace Platform;

const NotificationName
    KeyboardLayoutControllerKeyboardLayoutChanged("KeyboardLayoutControllerKeyboardLayoutChanged");

KeyboardLayoutController &KeyboardLayoutController::sharedController()
{
    static KeyboardLayoutController shared;
    return shared;
}

KeyboardLayoutController::KeyboardLayoutController()
{
    readLayout();
    Machine::current().keyboardLayouts().setChangeHandler([this] { update(); });
}

void KeyboardLayoutController::update()
{
    readLayout();
    post(KeyboardLayoutControllerKeyboardLayoutChanged, this);
}

void KeyboardLayoutController::readLayout()
{
    const auto data = Machine::current().keyboardLayouts().current();
    const bool isForJISKeyboard = CorvanePrefs::sharedPrefs().keystrokesKeyboardLayout == CorvanePrefs::JIS;
    layout_ = data ? std::make_shared<const KeyboardLayout>(data, isForJISKeyboard) : nullptr;
}

QString KeyboardLayoutController::stringForRawKeyCode(quint64 usage, quint64 modifiers)
{
    const auto layout = KeyboardLayoutController::layout();
    return layout ? layout->stringForRawKeyCode(usage, modifiers) : QString();
}

QList<QByteArray> KeyboardLayoutController::characterTaskDataFromString(const QString &text,
                                                                        bool isCapsLockOn)
{
    const auto layout = KeyboardLayoutController::layout();
    return layout ? layout->characterTaskDataFromString(text, isCapsLockOn) : QList<QByteArray>();
}

QString KeyboardLayoutController::layoutDescription()
{
    const auto layout = KeyboardLayoutController::layout();
    return layout ? layout->layoutDescription() : QString();
}

QString KeyboardLayoutController::description() const
{
    return "KeyboardLayoutController: " + Object::description();
}
