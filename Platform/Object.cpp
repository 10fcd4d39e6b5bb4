#include "Platform/Object.h"

#include <QByteArray>

#include <map>

namespace Platform
{

const Class Object::classObject{"Object", nullptr};

namespace
{

/// Made on first use, since classes register themselves while the program and its libraries are being loaded.
std::map<QByteArray, const Class *> &registry()
{
    static std::map<QByteArray, const Class *> classes;
    return classes;
}

} // namespace

bool Class::isKindOf(const Class &other) const
{
    const Class *candidate = this;
    while (candidate && candidate != &other)
        candidate = candidate->base;
    return candidate;
}

QString Object::description() const
{
    return QString::asprintf("<%s: %p>", classOf().name, static_cast<const void *>(this));
}

Registration::Registration(const Class &registered) { registry()[registered.name] = &registered; }

const Class *classNamed(const QString &name)
{
    const auto found = registry().find(name.toUtf8());
    return found == registry().end() ? nullptr : found->second;
}

std::vector<const Class *> allClasses()
{
    std::vector<const Class *> classes;
    for (const auto &[name, registered] : registry())
        classes.push_back(registered);
    return classes;
}

} // namespace Platform
