#include "Editor/Shared/SingleWindow.h"

#include "Kit/WindowAdditions.h"
#include "Platform/Preferences.h"

#include <QEvent>

using namespace Platform;

SingleWindow::SingleWindow(const QString &name, Factory make, QWidget *mainWindow)
    : QObject(mainWindow), frameKey_("Window Frame " + name), make_(std::move(make))
{
}

SingleWindow::~SingleWindow()
{
    if (window_ && window_->isVisible())
        storeFrame();
    if (window_)
        window_->removeEventFilter(this);
    delete window_;
}

QWidget &SingleWindow::window()
{
    if (!window_) {
        window_ = make_(static_cast<QWidget *>(parent()));
        window_->setAttribute(Qt::WA_DeleteOnClose, false);
        keepFromSession(*window_);
        restoreWindow(*window_, QByteArray::fromBase64(UserDefaults::value(frameKey_).toByteArray()));
        window_->installEventFilter(this);
    }
    return *window_;
}

void SingleWindow::present() { bringToFront(window()); }

bool SingleWindow::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Hide && !event->spontaneous()) {
        storeFrame();
        window_->move(window_->pos()); // or the window manager chooses a place the next time
    }
    return false;
}

void SingleWindow::storeFrame() const
{
    UserDefaults::setValue(frameKey_, QString::fromLatin1(window_->saveGeometry().toBase64()));
}
