#include "Devices/Controls/ActivitySourceValue.h"

using namespace Platform;

const Class ActivitySourceValue::classObject{"ActivitySourceValue", &Object::classObject};

void ActivitySourceValue::changeCurrentValueTo(qint64 value)
{
    const qint64 before = currentValue_;
    if (delegate_ && !delegate_->activitySourceValueShouldChange(*this, before, value).value_or(true))
        return;
    currentValue_ = value;
    if (delegate_)
        delegate_->activitySourceValueDidChange(*this, before, value);
}

void ActivitySourceValue::settleTo(qint64 value)
{
    currentValue_ = value;
    if (delegate_)
        delegate_->activitySourceValueDidSettle(*this);
}
