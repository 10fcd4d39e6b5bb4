#pragma once

#include "Basics/PropertyHolder.h"

/// For classes of which documents may hold more than this program knows: what stands in no row of their
/// settings is written back as it was read. `class BeepElement : public KeepsUnknownKeys<ActionElement>`; the
/// description names the plain base.
template <class Base>
class KeepsUnknownKeys : public Base
{
public:
    bool initWithDictionary(const QVariantMap &dictionary) override
    {
        unknown_ = dictionary;
        // The two keys only say what to make, and come with every block from the palette.
        unknown_.remove("Class");
        unknown_.remove("UserVisibleType");
        forEachSetting(&this->classOf(), [this](const Setting &setting) {
            unknown_.remove(setting.key);
            return true;
        });
        return Base::initWithDictionary(dictionary);
    }

    QVariantMap dictRepresentation() const override
    {
        QVariantMap dictionary = unknown_;
        dictionary.insert(Base::dictRepresentation());
        return dictionary;
    }

private:
    QVariantMap unknown_;
};
