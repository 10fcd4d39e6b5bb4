#pragma once

#include "Output/Driver/ModifierFlags.h"

/// Performs tasks of one kind, and knows what it holds. Used on the transmission thread only.
class VirtualEventSource
{
public:
    virtual ~VirtualEventSource() = default;
    /// Releases all that the source holds.
    virtual void cancelAllActivity() {}
};

/// A source whose events carry the modifier keys that are held: those of all such sources, or only its own.
class VirtualModifierEventSource : public VirtualEventSource
{
public:
    ModifierFlags modifierFlags() const
    {
        return useGlobalModifierFlags_ ? globalModifiers_ : localModifiers_;
    }
    void setModifierFlags(ModifierFlags flags)
    {
        (useGlobalModifierFlags_ ? globalModifiers_ : localModifiers_) = flags;
    }
    void setUseGlobalModifierFlags(bool use) { useGlobalModifierFlags_ = use; }

private:
    static inline ModifierFlags globalModifiers_ = 0;
    ModifierFlags localModifiers_ = 0;
    bool useGlobalModifierFlags_ = true;
};
