#pragma once

#include <QStringList>
#include <QUrl>

namespace Platform
{

/// Opens files, folders, applications and addresses. An application is named by the path of its desktop file
/// or of its program.
class Launcher
{
public:
    virtual ~Launcher() = default;

    /// Without an application, with the user's default one. Does not wait. Answers whether something was
    /// started; the log tells why not.
    virtual bool open(const QUrl &resource, const QString &application) = 0;

    /// Those that say they can open it, the default one first. From any thread.
    virtual QStringList applicationsFor(const QUrl &resource) const = 0;
};

} // namespace Platform
