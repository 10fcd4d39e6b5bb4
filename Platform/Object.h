#pragma once

#include <QString>

#include <memory>
#include <vector>

namespace Platform
{

class Object;

/// What the program knows of one of its classes at run time: its name, its base and how to make one.
/// Families of classes that have more to say of a class derive from this.
struct Class {
    const char *name;
    const Class *base;
    std::shared_ptr<Object> (*make)() = nullptr;

    /// Whether this is the other class or descends from it.
    bool isKindOf(const Class &other) const;
};

/// The root of all classes that are known by name, send notifications or are targets of undo.
class Object : public std::enable_shared_from_this<Object>
{
public:
    static const Class classObject;

    Object() = default;
    Object(const Object &) = delete;
    Object &operator=(const Object &) = delete;
    virtual ~Object() = default;

    virtual const Class &classOf() const { return classObject; }
    bool isKindOf(const Class &other) const { return classOf().isKindOf(other); }

    /// The class's name and the object's address.
    virtual QString description() const;
};

/// For `Class::make`.
template <class T>
std::shared_ptr<Object> make()
{
    return std::make_shared<T>();
}

/// The object as a T, or nothing. Unlike a dynamic_cast this only compares class objects.
template <class T>
T *as(Object *object)
{
    return object && object->isKindOf(T::classObject) ? static_cast<T *>(object) : nullptr;
}
template <class T>
const T *as(const Object *object)
{
    return object && object->isKindOf(T::classObject) ? static_cast<const T *>(object) : nullptr;
}
template <class T, class U>
std::shared_ptr<T> as(const std::shared_ptr<U> &object)
{
    return object && object->isKindOf(T::classObject) ? std::static_pointer_cast<T>(object) : nullptr;
}

/// Makes a class findable by its name. One static object for each class, in the class's source file.
struct Registration {
    explicit Registration(const Class &registered);
};

/// The class of exactly that name, or null.
const Class *classNamed(const QString &name);
/// Every registered class, in the order of their names.
std::vector<const Class *> allClasses();

} // namespace Platform
