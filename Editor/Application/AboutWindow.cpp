#include "Editor/Application/AboutWindow.h"

#include "Basics/CorvaneResources.h"
#include "Basics/Localizers.h"
#include "Basics/StartupStep.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Bundle.h"
#include "Platform/Machine.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>
#include <QWindow>

namespace
{

constexpr double secondsBeforeSplash = 0.5;
constexpr double secondsToLoadABlock = 30e-6;

class Logo : public QWidget
{
public:
    Logo() { setFixedSize(96, 96); }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setOpacity(Look::isDark() ? 0.65 : 0.8);
        painter.drawPixmap(0, 0,
                           Look::tintedIcon("BackgroundLogo", Look::text(100), width(), devicePixelRatioF()));
    }
};

QBoxLayout *layOutAboutContents(QWidget *window)
{
    auto *name = new QLabel("Gantrix");
    QFont large = name->font();
    large.setPixelSize(2 * QFontInfo(large).pixelSize());
    large.setBold(true);
    name->setFont(large);
    auto *version =
        new QLabel(localized("Version %@", CorvaneResources::gxVersionNumberAsStringTruncatingZeros(true)));
    auto *build = new QLabel(localized("GXXv%@ Build %@", Platform::Bundle::version(), QString("9B96")));

    QBoxLayout *column = Layout::column();
    Layout::fill(*window, column);
    column->setContentsMargins(24, 18, 24, 24);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addStrut(300);
    for (QWidget *each : std::initializer_list<QWidget *>{new Logo, name, version, build})
        column->addWidget(each, 0, Qt::AlignHCenter);
    return column;
}

qint64 uptime() { return Platform::Machine::current().clock().uptime(); }

} // namespace

GXAboutWindow::GXAboutWindow(QWidget *mainWindow) : QWidget(mainWindow, Qt::Tool)
{
    setWindowTitle(localized("About Gantrix"));
    layOutAboutContents(this);
    closeByKeys(*this, {QKeySequence::Close, Qt::Key_Escape});
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &GXAboutWindow::followKeyboard);
    activity_.observe(CorvaneWillResignActiveNotification,
                      [this](const Platform::Notification &) { close(); });
}

void GXAboutWindow::present()
{
    adjustSize();
    if (screen() != parentWidget()->screen())
        moveToAlertPositionOnScreen(*this, parentWidget()->screen());
    bringToFront(*this);
}

/// Nobody owns it while a window manager moves the window. Hidden while it is rolled up, it would leave its
/// title bar under Xfce.
void GXAboutWindow::followKeyboard(const QWindow *owner)
{
    if (owner && owner != windowHandle() && hadKeyboard_)
        close();
    hadKeyboard_ = isVisible() && (hadKeyboard_ || owner == windowHandle());
}

SplashWindow::SplashWindow()
    : QWidget(nullptr, Qt::SplashScreen), start_(uptime()), step_(new QLabel), progress_(new QProgressBar)
{
    setWindowTitle("Gantrix");
    step_->setAlignment(Qt::AlignCenter);
    step_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    progress_->setRange(0, 0);
    progress_->setTextVisible(false);
    observations_.observe(EditorDelegateStartupStep,
                          [this](const Platform::Notification &step) { startupStepDidChange(step.info); });
    step_->setParent(this);
    progress_->setParent(this);
}

void SplashWindow::appearIfLate(double secondsToCome)
{
    if (isVisible() || double(uptime() - start_) / 1e9 + secondsToCome < secondsBeforeSplash)
        return;
    QBoxLayout *column = layOutAboutContents(this);
    column->addSpacing(12);
    column->addWidget(progress_);
    column->addWidget(step_);
    adjustSize();
    moveToAlertPositionOnScreen(*this, QGuiApplication::primaryScreen());
    show();
    for (const QDeadlineTimer end(100); !windowHandle()->isExposed() && !end.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                        QEventLoop::ExcludeSocketNotifiers);
}

void SplashWindow::startupStepDidChange(const QVariantMap &step)
{
    if (step.contains(EditorDelegateStartupStepTotalCountKey)) {
        // The tree is still empty, and until it is built there is no other chance.
        const int total = step[EditorDelegateStartupStepTotalCountKey].toInt();
        progress_->setRange(0, total);
        progress_->setValue(0);
        appearIfLate(total * secondsToLoadABlock);
    }
    if (step.contains(EditorDelegateStartupStepIncrementalCountKey))
        progress_->setValue(progress_->value() + step[EditorDelegateStartupStepIncrementalCountKey].toInt());
    if (step.contains(EditorDelegateStartupStepMessageKey)) {
        step_->setText(step[EditorDelegateStartupStepMessageKey].toString());
        step_->repaint(); // the main loop stands still
    }
}
