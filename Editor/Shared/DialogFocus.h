#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>

#include <vector>

class QDialog;
class QWidget;
class QWindow;

/// Sees to it that the keyboard is with a dialog while that is open, and then where it was before. Window
/// managers pass over tool windows, and the next Backspace would delete a block on the page.
class DialogFocus : public QObject
{
public:
    explicit DialogFocus(QObject *parent);

private:
    struct Open {
        QPointer<QDialog> dialog;
        QPointer<QWidget> from; ///< the window that had the keyboard
    };

    bool eventFilter(QObject *watched, QEvent *event) override;
    void opened(QDialog *dialog);
    void closed(const QDialog *dialog);
    void follow(const QWindow *focus);
    QDialog *dialogAbove(const QWindow *window) const;

    std::vector<Open> open_; ///< the last one is in front
    QPointer<QWidget> back_; ///< whose turn it is once the window manager has made its choice
    QDeadlineTimer patience_;
};
