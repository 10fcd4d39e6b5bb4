#pragma once

#include "Devices/DeviceCoordinator.h"
#include "Devices/Sources/ActivitySource.h"
#include "Platform/Timer.h"

class DeviceType;

/// One attached device as a source. It keeps the device running.
class HIDActivitySource : public ActivitySource, public HIDEventHandler
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    explicit HIDActivitySource(std::shared_ptr<VXHIDDevice> device);

    const std::shared_ptr<VXHIDDevice> &device() const { return device_; }
    /// Null until the device has been prepared.
    const std::shared_ptr<DeviceCoordinator> &coordinator() const { return coordinator_; }
    void setCoordinator(std::shared_ptr<DeviceCoordinator> coordinator)
    {
        coordinator_ = std::move(coordinator);
    }

    void start() override;
    /// To be called when everybody has asked the device how its controls stand.
    void awaitAnswers();
    /// Whether it has told, or had its time for that.
    bool hasAnswered() const { return hasAnswered_; }
    /// The device is about to go, or is not to be used any more.
    void willBeRemoved();

    QString name() const override;
    QString manufacturer() const override;
    QString type() const override;
    quint64 index() const override { return device_->index(); }
    bool hidden() const override;
    QString sourceDescriptor() const override;
    bool matchesSourceDescriptor(const QString &pattern) const override;

    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override;

private:
    std::shared_ptr<DeviceType> deviceType() const;
    void answersCame();

    const std::shared_ptr<VXHIDDevice> device_;
    std::shared_ptr<DeviceCoordinator> coordinator_;
    HIDRegistration registration_;
    std::vector<bool> isConfirmed_; ///< by cookie: the control has given an event
    Platform::Timer longestWait_;
    bool hasAnswered_ = false;
    Platform::Observations observations_;
};

/// From a source that has answered now.
extern const Platform::NotificationName HIDActivitySourceDidAnswerNotification;
