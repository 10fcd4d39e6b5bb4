#pragma once

#include "Devices/Controls/HIDElementValue.h"

/// The live value of several controls that count as one: 1 while those of one list are pressed and those of
/// another are not.
class HIDGroupElementValue : public ActivitySourceValue, private ActivitySourceValueDelegate
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    explicit HIDGroupElementValue(const std::shared_ptr<HIDActivitySource> &source)
        : ActivitySourceValue(source)
    {
    }
    ~HIDGroupElementValue() override;

    using ElementTypes = std::vector<std::shared_ptr<ElementType>>;
    void useOnElementTypes(const ElementTypes &on, const ElementTypes &off);
    /// Whether all controls must be as wanted; otherwise any one of them is enough.
    void setRequireAllValues(bool requireAll) { requireAllValues_ = requireAll; }

    /// All controls or none are followed.
    bool startEvents() override;
    void stopEvents() override;
    /// 0 until one of the controls has changed, which it may have done while events were stopped.
    qint64 currentValue() override;

private:
    struct Member {
        std::shared_ptr<HIDElementValue> value;
        bool isWantedOn;
        bool isOn = false; ///< when it was last looked at
    };

    void activitySourceValueDidChange(ActivitySourceValue &, qint64, qint64) override;
    void activitySourceValueDidSettle(ActivitySourceValue &) override;
    bool lookAtMembers();
    bool isRuleMet() const;

    std::vector<Member> members_;
    bool requireAllValues_ = false;
    bool running_ = false;
};
