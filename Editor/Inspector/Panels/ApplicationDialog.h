#pragma once

#include <QIcon>

#include <functional>

class QWidget;

namespace Inspector
{

/// An application is named by the path of its desktop file or of its program.
QIcon applicationIcon(const QString &path);
/// By what the application's desktop entry says.
QIcon applicationIconNamed(const QString &name);

/// What applications are chosen for. A condition can name several, also programs that Wine or Java runs.
enum class ApplicationUse { Condition, OpenFile };

/// Lets the user choose among the installed applications, or find a program that has no desktop entry. The
/// dialog goes with its parent; `chosen` gets at least one path, and is not called when the user cancels.
QWidget *chooseApplications(QWidget *parent, const QString &message, ApplicationUse use,
                            const std::function<void(const QStringList &paths)> &chosen);

/// The same for a file, or a folder, from the place of that path on.
QWidget *choosePath(QWidget *parent, const QString &title, const QString &start, bool isFolder,
                    const std::function<void(const QString &path)> &chosen);

} // namespace Inspector
