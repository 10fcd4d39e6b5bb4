#pragma once

#include "Platform/Notifications.h"
#include "Platform/PropertyLists/Values.h"

#include <optional>
#include <variant>

class PropertyHolder;

/// How a stored value is read. A value without that conversion is refused, and the log tells which it lacks.
enum class Reading {
    Bool,
    Int,
    Integer,
    UnsignedInt,
    UnsignedInteger,
    UnsignedLongLong,
    Double,
    String,
    Data,
    Array,
    Dictionary,
    Identifier
};

/// The value as that conversion gives it; an invalid one, and a line in the log, when it has none.
QVariant readValue(const QVariant &value, Reading reading);

/// Where a setting lives: in a member, or behind operations of its class.
class Field
{
public:
    template <class C, class T>
    requires(!std::is_function_v<T>) Field(T C::*member) : place_(static_cast<T PropertyHolder::*>(member)) {}
    template <class C>
    Field(QVariant (C::*get)() const, bool (C::*set)(const QVariant &) = nullptr)
        : place_(Operations{static_cast<QVariant (PropertyHolder::*)() const>(get),
                            static_cast<bool (PropertyHolder::*)(const QVariant &)>(set)})
    {
    }
    /// A value that is only ever read from documents.
    template <class C>
    Field(bool (C::*set)(const QVariant &))
        : place_(Operations{nullptr, static_cast<bool (PropertyHolder::*)(const QVariant &)>(set)})
    {
    }

    /// The reading that suits the member; none for operations, which take values as they are.
    std::optional<Reading> reading() const;
    QVariant value(const PropertyHolder &holder) const;
    /// Takes the value, converted to what the field holds. Answers whether that changed something.
    bool change(PropertyHolder &holder, const QVariant &value, double within) const;

private:
    struct Operations {
        QVariant (PropertyHolder::*get)() const;
        bool (PropertyHolder::*change)(const QVariant &);
    };
    std::variant<bool PropertyHolder::*, qint32 PropertyHolder::*, quint32 PropertyHolder::*,
                 qint64 PropertyHolder::*, quint64 PropertyHolder::*, double PropertyHolder::*,
                 QString PropertyHolder::*, QByteArray PropertyHolder::*, QVariantList PropertyHolder::*,
                 Operations>
        place_;
};

/// The lowest or highest value that a setting may have. What lies beyond is brought to it, or, with a
/// refusal, refused with that text in the log. A text's highest is its length.
struct Limit {
    double value;
    const char *refusal = nullptr;
};
inline constexpr Limit longestName{10'000};

/// What of its object a change of a setting touches.
enum Touches : unsigned {
    Nothing = 0,
    Face = 1,   ///< the title lines of a block
    Points = 2, ///< the connection points of a block, and with them its face
    Effect = 4, ///< what an output block does when it acts
    Result = 8  ///< what a block puts out for the inputs that it has
};

/// One setting of a class. The order of a class's settings is the order in which they are read, written and
/// applied.
struct Setting {
    QString key = {};       ///< its name in documents; none when documents don't hold it
    QString property = key; ///< its name for inspectors and undo; none when they don't see it
    Field field;
    std::optional<Reading> reading = field.reading(); ///< how a document's value is read
    bool required = false;                            ///< an object is not made from a dictionary without it
    bool lenient = false; ///< a document's value that can't be read leaves the default
    bool written = true;  ///< false for names that only older documents hold
    bool sparse = false;  ///< written only when it is neither false nor empty
    std::optional<Limit> minimum = {};
    std::optional<Limit> maximum = {};
    double within = 0; ///< values that differ by less are equal
    unsigned touches = Nothing;
    bool ownStep = false; ///< an edit is an undo step of its own, also right after another of the same object
    const Platform::NotificationName *posts = nullptr;

    /// The value as the setting may hold it, wherever it comes from. An invalid one, after a line in the log,
    /// when it is refused: it lies beyond a limit that refuses, or is no finite number.
    QVariant admitted(const QVariant &value) const;
};
