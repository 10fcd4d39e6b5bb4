#include "Editor/Application/UnsavedWork.h"

#include "Basics/Localizers.h"
#include "Basics/ProductFolder.h"
#include "Editor/Transfer/ExportFile.h"
#include "Platform/Log.h"
#include "Platform/ProcessEnd.h"
#include "Platform/PropertyLists/PropertyList.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QThread>

using namespace Platform;

namespace UnsavedWork
{

namespace
{

/// The file has no date in its name until the user was told of it.
QString pathWith(const QString &date = {})
{
    return applicationSupportFolder() + "/Unsaved Programming" + date + ".gantx";
}

auto &lastWork = *new std::function<void()>;
QtMessageHandler nextHandler = nullptr;

void doLastWork()
{
    if (const auto work = std::exchange(lastWork, nullptr)) {
        work();
        endProcess(1);
    }
}

/// A warning is all the notice that Qt gives.
void watchMessages(QtMsgType type, const QMessageLogContext &context, const QString &text)
{
    nextHandler(type, context, text);
    if (!qApp || !(text.startsWith("The X11 connection") || text.startsWith("The Wayland connection")))
        return;
    if (QThread::currentThread() == qApp->thread())
        return doLastWork();
    QMetaObject::invokeMethod(qApp, doLastWork, Qt::QueuedConnection);
    QThread::sleep(10); // Qt ends the process when this returns
}

} // namespace

void keep()
{
    const QVariantMap content =
        ExportFile::contentOf(RootGroup::defaultRootGroup()->children(),
                              localized("The programming as it was when Gantrix was ended without saving."));
    if (QString problem; !content.isEmpty() && !writePropertyListFile(pathWith(), content, &problem))
        logLine(formatted("%@ can't be written: %@", pathWith(), problem));
}

void forget() { QFile::remove(pathWith()); }

QString takeKeptFile()
{
    const QFileInfo file(pathWith());
    if (!file.exists())
        return {};
    const QString date = file.lastModified().toString(" yyyy-MM-dd hh.mm.ss");
    QString path = pathWith(date);
    for (int number = 2; QFile::exists(path); ++number)
        path = pathWith(date + ' ' + QString::number(number));
    return QFile::rename(file.filePath(), path) ? path : file.filePath();
}

void whenDisplayIsLost(std::function<void()> work)
{
    lastWork = std::move(work);
    if (nextHandler)
        return;
    nextHandler = qInstallMessageHandler(watchMessages);
    beforeXServerEndsProcess(doLastWork);
}

} // namespace UnsavedWork
