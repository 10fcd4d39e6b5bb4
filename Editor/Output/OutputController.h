#pragma once

#include <QObject>

#include <map>
#include <optional>

class OutputText;
class QKeyEvent;
class SingleWindow;

/// The window that gets what blocks type while the editor is in front.
///
/// It needs no keyboard for that, which stays where the user has it: such keys are taken from whichever
/// window they reach, and none acts on the editor.
class OutputController : public QObject
{
public:
    /// The controller is deleted with the main window.
    explicit OutputController(QWidget *mainWindow);
    ~OutputController() override;
    /// Null while there is no main window.
    static OutputController *sharedController();

    /// For output that does not come as keys.
    void append(const QString &text);
    /// Whether a text field of another window has the keyboard.
    bool isUserTyping() const;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;
    bool takesKey(QKeyEvent &event);
    /// Shows the window while the editor is in front, and leaves the keyboard where it is.
    OutputText &revealedText();

    SingleWindow &window_;
    struct TakenKey {
        std::optional<quint64> time = {}; ///< of the last event that went to the window
        bool isDown = false;
    };
    std::map<quint32, TakenKey> takenKeys_; ///< by scan code
};
