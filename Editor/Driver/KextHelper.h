#pragma once

#include "Kit/Deferred.h"
#include "Platform/Driver.h"
#include "Platform/Timer.h"

#include <QDialog>

class QLabel;

/// The window that gets the user the rights to devices. It closes by itself as soon as all works.
class KextHelper : public QDialog
{
public:
    /// Does nothing while all works. Else it opens the window above that one, or tells that the system has no
    /// driver to ask for.
    static void loadKext(QWidget *window);

private:
    explicit KextHelper(QWidget *window);

    QWidget *makeCommandView();
    void followState();
    void doPerformDriverRequest();
    void requestWasAnswered(Platform::Driver::Answer answer, const QString &reason);
    void setSending(bool isSending);
    void tell(const QString &outcome);
    void reject() override;

    QLabel *const messageField_;
    QLabel *const outcomeField_;
    QWidget *const commandView_;
    QPushButton *const kextRequestButton_;
    Platform::Timer sendingEnds_;
    OnceAfterTurn refresh_{[this] { followState(); }};
    Platform::Observations observations_;
};
