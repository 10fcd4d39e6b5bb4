#include "Programming/Sources/DeviceLights.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Sources/SourceController.h"
#include "Peribus/SpecialDevices.h"
#include "Platform/HID/HIDTasks.h"
#include "Platform/Machine.h"
#include "Platform/TextFormat.h"
#include "Programming/Sources/FeatureElements.h"
#include "Programming/Tree/RootGroup.h"

#include <algorithm>

using namespace Platform;

struct DeviceLights::Word {
    std::weak_ptr<const Object> block;
    std::shared_ptr<HIDElementIdentity> control;
    quint32 cookie; ///< 0 for that of the control
    qint32 value;
    qint32 valueOfNobody = 0; ///< when no block speaks for it any more

    bool isOf(const DeviceOutputElement &other) const { return block.lock().get() == &other; }
    std::shared_ptr<const DeviceOutputElement> speaker() const
    {
        return std::static_pointer_cast<const DeviceOutputElement>(block.lock());
    }
    bool isOfOneThatIsOn() const
    {
        const auto speaker = this->speaker();
        return speaker && speaker->isOn() && speaker->isEnabled();
    }
    /// What a press has set stays only until the next word.
    bool holds() const { return isOfOneThatIsOn() && !speaker()->staysSet(); }
    /// The cookie is known once a device of the kind was here.
    quint32 light()
    {
        if (const auto type = cookie ? nullptr : control->elementType())
            cookie = type->cookie();
        return cookie;
    }
};

struct DeviceLights::Device {
    std::shared_ptr<HIDDeviceAttributes> record;
    std::weak_ptr<VXHIDDevice> shownBy = {}; ///< it has heard all words
    std::vector<Word> words = {};            ///< the last one for a light holds

    /// Null while there is none to write to.
    std::shared_ptr<VXHIDDevice> attached() const
    {
        const auto source = SourceController::sharedSourceController().activitySourceForAttributes(*record);
        return source && source->coordinator()->isAvailable() ? source->device() : nullptr;
    }

    Word *lastWordFor(quint32 light)
    {
        const auto last = std::ranges::find(words.rbegin(), words.rend(), light, &Word::light);
        return last == words.rend() ? nullptr : &*last;
    }

    /// Adds a word and answers which one wins its light: the last. That of a block that is OFF comes before
    /// those of others that hold the light ON.
    Word &winnerWith(Word word)
    {
        const quint32 light = word.light();
        words.insert(word.isOfOneThatIsOn() ? words.end() : firstThatHolds(light), word);
        return *lastWordFor(light);
    }

    /// A light that stands for several competes with all.
    std::vector<Word>::iterator firstThatHolds(quint32 light)
    {
        const bool isForAll = isOfOthers(light);
        return std::ranges::find_if(
            words, [&](Word &word) { return (isForAll || word.light() == light) && word.holds(); });
    }

    static void write(VXHIDDevice *device, Word &word, qint32 value)
    {
        if (device && word.light())
            device->write({{.cookie = word.light(), .integer = value}, HIDElementType::Output},
                          formatted("%@ did not take a value for %@", device->product(),
                                    word.control->elementAttributes()->name()));
    }

    bool isOfOthers(quint32 light) const { return isLightOfOthers(record->fields(), light); }

    /// Puts back what is ON among the lights that went out with this one, if it stands for several.
    void restoreUnder(quint32 light)
    {
        if (!isOfOthers(light))
            return;
        const auto device = attached();
        for (Word &word : words)
            if (word.light() != light && word.isOfOneThatIsOn())
                write(device.get(), word, word.value);
    }

    void show(const std::shared_ptr<VXHIDDevice> &device)
    {
        shownBy = device;
        for (Word &word : words)
            write(device.get(), word, word.value);
    }

    /// The intensity comes last, or the others would flash.
    void putOut(VXHIDDevice *device)
    {
        shownBy.reset();
        for (const bool isLast : {false, true})
            for (Word &word : words)
                if (word.value != word.valueOfNobody && isLast == (word.valueOfNobody != 0))
                    write(device, word, word.valueOfNobody);
    }
};

/// Never destroyed, like the devices.
DeviceLights &DeviceLights::shared()
{
    static DeviceLights &lights = *new DeviceLights;
    return lights;
}

DeviceLights::DeviceLights()
{
    const auto follow = [this](const Notification &) { followDevices(); };
    observations_.observe(SourceControllerSourceListDidChangeNotification, follow);
    observations_.observe(ElementCollectionEnabledStateChanged, RootGroup::defaultRootGroup().get(), follow);
    observations_.observe(Session::activeChanged, [this](const Notification &) { followSession(); });
}

DeviceLights::Device &DeviceLights::deviceOf(const std::shared_ptr<HIDDeviceAttributes> &record)
{
    const auto found = std::ranges::find_if(devices_, [&](const Device &device) {
        return device.record->matches(*record, kindFieldsOf(*record) | HIDDevice::Index);
    });
    if (found != devices_.end())
        return *found;
    Device &device = devices_.emplace_back(record);
    device.shownBy = device.attached();
    return device;
}

void DeviceLights::set(const DeviceOutputElement &block, qint32 value, quint32 otherCookie)
{
    const auto &control = block.identity();
    if (!control || !control->deviceAttributes())
        return;
    Device &device = deviceOf(control->deviceAttributes());
    Word word{block.weak_from_this(), control, otherCookie, value,
              block.isIntensity() ? DeviceOutputElement::fullIntensity : 0};
    std::erase_if(device.words,
                  [&](Word &other) { return other.isOf(block) && other.light() == word.light(); });
    Word &winner = device.winnerWith(word);
    Device::write(device.attached().get(), winner, winner.value);
    if (&winner != &device.words.back())
        device.restoreUnder(winner.light());
}

void DeviceLights::forget(const DeviceOutputElement &block)
{
    const auto isIts = [&](const Word &word) { return word.isOf(block); };
    for (Device &device : devices_) {
        std::vector<Word> &words = device.words;
        std::vector<Word> forgotten;
        std::ranges::copy_if(words, std::back_inserter(forgotten), isIts);
        std::erase_if(words, isIts);
        for (Word &word : forgotten) {
            const Word *other = device.lastWordFor(word.light());
            if (const qint32 value = other ? other->value : word.valueOfNobody; value != word.value) {
                Device::write(device.attached().get(), word, value);
                device.restoreUnder(word.light());
            }
        }
    }
}

/// Equal devices change their numbers as others come and go, and with these their lights.
void DeviceLights::followDevices()
{
    const bool isProgrammingOn = RootGroup::defaultRootGroup()->isEnabled();
    std::vector<std::pair<Device *, std::shared_ptr<VXHIDDevice>>> newcomers;
    for (Device &device : devices_) {
        const auto attached = isProgrammingOn ? device.attached() : nullptr;
        const auto before = device.shownBy.lock();
        if (attached == before)
            continue;
        const bool isStillThere =
            before && SourceController::sharedSourceController().activitySourceForHIDDevice(*before);
        device.putOut(isStillThere ? before.get() : nullptr);
        if (attached)
            newcomers.emplace_back(&device, attached);
    }
    for (const auto &[device, newcomer] : newcomers)
        device->show(newcomer);
}

/// The program of the user who has left puts its lights out, and may do so when ours are set already.
void DeviceLights::followSession()
{
    constexpr double secondsOfOthers = 1; // `putOut` takes no longer
    const auto tellAgain = [this] {
        for (Device &device : devices_)
            if (const auto attached = device.attached(); attached && attached == device.shownBy.lock())
                device.show(attached);
    };
    const Session &session = Machine::current().session();
    if (session.isActive() && session.hasOtherUsers())
        othersHaveLeft_.startOnce(now() + secondsOfOthers, tellAgain, WhileModal::Fire);
    else
        othersHaveLeft_.invalidate();
}

void DeviceLights::putOut()
{
    constexpr double secondsAtMost = 1;
    Clock &clock = Machine::current().clock();
    const qint64 end = clock.uptime() + qint64(secondsAtMost * 1e9);
    for (Device &device : devices_)
        device.putOut(device.attached().get());
    for (Device &device : devices_)
        if (const auto attached = device.attached())
            attached->hidDevice()->tasks().finish(double(end - clock.uptime()) / 1e9);
}
