#pragma once

#include "Platform/Notifications.h"

#include <QObject>

#include <map>

class OutputWindow;
class QKeyEvent;
class SingleWindow;

/// The window that gets what blocks type while the editor is in front.
///
/// Keys go out at once, while a window takes its time to become active and may be refused. So it is not the
/// focus that brings them here: they are taken from whichever window they reach, and none acts on the editor.
class OutputController : public QObject
{
public:
    /// The controller is deleted with the main window.
    explicit OutputController(QWidget *mainWindow);
    ~OutputController() override;
    /// Null while there is no main window.
    static OutputController *sharedController();

    /// Gives the window the keyboard, unless the user is in another application or in the midst of something.
    void prepareForInput();
    /// For output that does not come as keys.
    void append(const QString &text);
    bool hasKeyboard() const;
    /// Whether a text field of another window has the keyboard.
    bool isUserTyping() const;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;
    bool takesKey(QKeyEvent &event);
    /// Shows it while the editor is in front, and leaves the keyboard where it is.
    OutputWindow &revealedWindow();

    SingleWindow &window_;
    struct TakenKey {
        std::optional<quint64> time = {}; ///< of the last event that went to the window
        bool isDown = false;
    };
    std::map<quint32, TakenKey> takenKeys_; ///< by scan code
    Platform::Observations observations_;
};
