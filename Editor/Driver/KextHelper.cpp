#include "Editor/Driver/KextHelper.h"

#include "Basics/Localizers.h"
#include "Editor/Shared/Alerts.h"
#include "Engine/DriverState.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QPointer>

using namespace Platform;
using namespace Layout;

namespace
{

constexpr int windowWidth = 480;
constexpr double secondsOfSending = 3;

Driver &driver() { return Machine::current().driver(); }

void showLimits(const QString &message, const Driver::State &state, QWidget *window)
{
    showAlert(message,
              localized("Gantrix has limited functionality without its driver.") + "\n\n" +
                  state.failures.join('\n'),
              window);
}

} // namespace

void KextHelper::loadKext(QWidget *window)
{
    static QPointer<KextHelper> shown;
    const Driver::State state = driverState();
    if (state.status == Driver::Missing) {
        showLimits(localized("Gantrix Driver Missing"), state, window);
    } else if (state.status == Driver::NotLoaded && !(shown && shown->isVisible())) {
        shown = new KextHelper(window);
        shown->open();
    }
}

KextHelper::KextHelper(QWidget *window)
    : QDialog(window),
      messageField_(Widgets::label()),
      outcomeField_(Widgets::label()),
      commandView_(makeCommandView()),
      kextRequestButton_(Widgets::button(localized("Request Driver…"), [this] { doPerformDriverRequest(); }))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(localized("Driver Not Loaded"));
    setAccessibleName(windowTitle());
    messageField_->setAccessibleName(localized("What fails"));
    outcomeField_->setAccessibleName(localized("Result"));

    QLabel *consequences = Widgets::label(
        localized("With an administrator's password Gantrix sets this up, once, for whoever sits at this "
                  "computer. Any program that you run can then type and click, and read your pads. Keyboards "
                  "stay closed to all of them."));
    consequences->setFixedWidth(windowWidth);
    fill(*this,
         column({Widgets::heading(localized("Gantrix's driver is not loaded")), messageField_, consequences,
                 outcomeField_, commandView_,
                 Widgets::dialogButtons(kextRequestButton_,
                                        Widgets::button(localized("Cancel"), [this] { reject(); }))},
                edge),
         edge);
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    tell({});
    commandView_->setVisible(!driver().canRequest());
    kextRequestButton_->setVisible(driver().canRequest());
    kextRequestButton_->setDefault(driver().canRequest());
    if (driver().canRequest())
        kextRequestButton_->setFocus();
    messageField_->setText(driverState().failures.join('\n'));
    observeDriverState(observations_, [this] { refresh_.request(); });
}

QWidget *KextHelper::makeCommandView()
{
    auto *command = new QLineEdit(driver().command());
    command->setReadOnly(true);
    command->setCursorPosition(0);
    command->setAccessibleName(localized("Command"));
    auto *copy =
        Widgets::button(localized("Copy"), [=] { QApplication::clipboard()->setText(command->text()); });
    return widgetOf(column({Widgets::label(localized(
                                "Gantrix can't ask for the password here. Run this command in a terminal:")),
                            row({growing(command), copy})}));
}

void KextHelper::followState()
{
    const Driver::State state = driverState();
    messageField_->setText(state.failures.join('\n'));
    if (state.status == Driver::Works)
        accept();
}

void KextHelper::doPerformDriverRequest()
{
    logLine("Requesting authorization to load Gantrix's driver...");
    tell({});
    commandView_->hide();
    setSending(true);
    driver().request([self = QPointer(this)](Driver::Answer answer, const QString &reason) {
        if (self)
            self->requestWasAnswered(answer, reason);
    });
}

void KextHelper::requestWasAnswered(Driver::Answer answer, const QString &reason)
{
    using enum Driver::Answer;
    if (answer == Cancelled) {
        logLine("User canceled authorization request");
    } else if (answer == Refused || answer == NobodyToAsk) {
        logLine("Failed to obtain authorization: " + reason);
        if (answer == Refused)
            tell(localized("The system did not accept the request. It takes an administrator's password."));
        else
            commandView_->show();
    } else if (answer == Failed) {
        logLine("Authorization received");
        logLine("Failed to submit request: " + reason);
        tell((localized("The driver could not be set up.") + '\n' + reason).trimmed());
    } else {
        logLine("Authorization received");
        logLine("Submitted request to load Gantrix's driver");
        const auto giveUp = [this] {
            setSending(false);
            tell(
                localized("The driver is set up, but you have not been given the rights to it. Only the user "
                          "who sits at this computer gets them; it may help to log in again."));
        };
        sendingEnds_.startOnce(now() + secondsOfSending, giveUp, WhileModal::Fire);
    }
    setSending(answer == Submitted);
    takeKeyboardBack(*this); // from the main window, which takes no key now
    followState();
}

void KextHelper::setSending(bool isSending)
{
    kextRequestButton_->setEnabled(!isSending);
    kextRequestButton_->setText(isSending ? localized("Sending Request…") : localized("Request Driver…"));
    if (!isSending)
        kextRequestButton_->setFocus(); // which went to "Cancel" meanwhile
}

void KextHelper::tell(const QString &outcome)
{
    outcomeField_->setText(outcome);
    outcomeField_->setVisible(!outcome.isEmpty());
}

void KextHelper::reject()
{
    QDialog::reject();
    if (const Driver::State state = driverState(); state.status != Driver::Works)
        showLimits(localized("Gantrix's driver is not loaded"), state, parentWidget());
}
