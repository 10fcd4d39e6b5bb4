#pragma once

#include "Devices/Sources/HIDActivitySource.h"

class ActivitySourceValue;

/// Hears of the changes of live values. Whoever makes itself a value's delegate must outlive the value or
/// take itself back.
class ActivitySourceValueDelegate
{
public:
    /// Whether the value may change; nothing when this delegate takes every change.
    virtual std::optional<bool> activitySourceValueShouldChange(ActivitySourceValue &, qint64 /*from*/,
                                                                qint64 /*to*/)
    {
        return {};
    }
    virtual void activitySourceValueDidChange(ActivitySourceValue &value, qint64 from, qint64 to) = 0;
    /// The value is another, though nothing has moved: the device was late in telling how its controls stand.
    virtual void activitySourceValueDidSettle(ActivitySourceValue &) {}

protected:
    ~ActivitySourceValueDelegate() = default;
};

/// A number that follows one or several controls of a device. Made stopped: `setDelegate`, then
/// `startEvents`.
class ActivitySourceValue : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// Null when the device is gone.
    std::shared_ptr<HIDActivitySource> activitySource() const { return activitySource_.lock(); }
    void setDelegate(ActivitySourceValueDelegate *delegate) { delegate_ = delegate; }

    /// Answers whether changes will be told.
    virtual bool startEvents() = 0;
    virtual void stopEvents() = 0;
    virtual qint64 currentValue() { return currentValue_; }
    virtual qint64 minValue() const { return 0; }
    virtual qint64 maxValue() const { return 1; }

protected:
    explicit ActivitySourceValue(const std::shared_ptr<HIDActivitySource> &source) : activitySource_(source)
    {
    }

    /// Takes the value, if the delegate lets it, and tells the delegate.
    void changeCurrentValueTo(qint64 value);
    void settleTo(qint64 value);

    qint64 currentValue_ = 0;
    ActivitySourceValueDelegate *delegate_ = nullptr;

private:
    std::weak_ptr<HIDActivitySource> activitySource_;
};
