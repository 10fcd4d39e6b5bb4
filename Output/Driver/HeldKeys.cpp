#include "Output/Driver/HeldKeys.h"

#include <algorithm>

HeldKeys::HeldKeys(Post post) : post_(std::move(post))
{
    constexpr size_t usualCount = 64;
    holds_.reserve(usualCount); // so that pressing a key needs no memory
    lifted_.reserve(usualCount);
}

void HeldKeys::change(quint16 key, bool isPress, quint64 holder, bool isStroke)
{
    const bool wasDown = isDown(key);
    const auto own = std::ranges::find(holds_, Hold{key, holder});
    if (isPress) {
        if (own == holds_.end())
            holds_.push_back({key, holder});
        if (wasDown && isStroke)
            post_(key, false);
        if (!wasDown || isStroke)
            post_(key, true);
        return;
    }
    if (own != holds_.end())
        holds_.erase(own);
    else
        forget(key);
    if (wasDown && !isDown(key))
        post_(key, false);
}

void HeldKeys::lift(quint16 key, quint64 holder)
{
    for (size_t i = holds_.size(); i-- > 0;)
        if (const Hold hold = holds_[i]; hold.key == key && hold.holder != holder) {
            lifted_.push_back(hold);
            change(key, false, hold.holder);
        }
}

void HeldKeys::putBack()
{
    for (const Hold &hold : lifted_)
        change(hold.key, true, hold.holder);
    lifted_.clear();
}

void HeldKeys::releaseAllOf(quint64 holder)
{
    for (size_t i = holds_.size(); i-- > 0;)
        if (holds_[i].holder == holder)
            change(holds_[i].key, false, holder);
}

void HeldKeys::releaseAll()
{
    lifted_.clear();
    while (!holds_.empty()) {
        const quint16 key = std::ranges::min(holds_, {}, &Hold::key).key;
        forget(key);
        post_(key, false);
    }
}

bool HeldKeys::isDown(quint16 key) const
{
    return std::ranges::find(holds_, key, &Hold::key) != holds_.end();
}

void HeldKeys::forget(quint16 key)
{
    std::erase_if(holds_, [=](const Hold &hold) { return hold.key == key; });
}
