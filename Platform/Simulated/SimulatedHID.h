#pragma once

#include "Platform/HID/HIDPresence.h"
#include "Platform/HID/HIDReportStates.h"

namespace Platform
{

class SimulatedMachine;
class SimulatedHID;
class SimulatedHIDConnection;

/// What the program's own devices do is written down among the desktop's events, by their names:
/// "0.000 Stick appears", "0.250 Stick 01:30 255" (usage page, usage, value), "1.000 Stick goes".
class SimulatedHIDSystem : public HIDPresence
{
public:
    SimulatedHIDSystem(SimulatedMachine &machine, MainLoop &mainLoop)
        : HIDPresence(mainLoop), machine_(machine)
    {
    }

    std::unique_ptr<PublishedHID> publish(const HIDModel &model) override;
    QStringList problems() const override;

private:
    friend class SimulatedHID;
    friend class SimulatedMachine;
    class Published;

    SimulatedMachine &machine_;
    /// The program may keep its devices for longer than the machine lives.
    std::vector<std::shared_ptr<SimulatedHID>> published_;
};

/// A device that can be plugged into the simulated machine, used and unplugged.
class SimulatedHID
{
public:
    SimulatedHID(SimulatedMachine &machine, const HIDModel &model);
    ~SimulatedHID();
    SimulatedHID(const SimulatedHID &) = delete;
    SimulatedHID &operator=(const SimulatedHID &) = delete;

    static constexpr quint32 firstPort = 0x0110'0000;

    /// Nothing when it is attached already.
    void attach(quint32 location = firstPort);
    void detach();
    bool isAttached() const { return connection_ != nullptr; }

    /// Sends an input report as it is on the wire. Unless the device is attached, open and powered this only
    /// says how its controls stand. Answers what it changes.
    std::span<const HIDValue> sendReport(const QByteArray &report);
    /// Sends the report in which the control stands so, the others being as they were. A relative control has
    /// no state: its value is in this report only.
    void set(quint32 usagePage, quint32 usage, qint32 value);

    /// Says what the device answers when the feature report is asked of it, until another is written.
    void setFeatureReport(const QByteArray &report);

    struct Written {
        Moment time = 0;
        HIDReportType type = HIDReportType::Output;
        QByteArray report;
    };
    /// Every output and feature report that was written to the device, in order.
    const std::vector<Written> &written() const { return written_; }

    struct Request {
        Moment time = 0;
        quint8 requestType = 0;
        quint8 request = 0;
        quint16 value = 0;
        quint16 index = 0;
        QByteArray data = {};
    };
    /// Every USB request, in order; a reset is one whose numbers are all 0.
    const std::vector<Request> &requests() const { return requests_; }

    // How the device behaves.
    /// What `open` answers.
    ResultCode openResult = resultSuccess;
    /// What writing reports answers. Reports are recorded in any case.
    ResultCode writeResult = resultSuccess;
    /// How long it takes to answer anything, also a write.
    double secondsToAnswer = 0;
    /// Whether its reports arrive. A port that has no power while the machine sleeps loses them.
    bool hasPower = true;
    /// Whether a pad that is asked how everything stands tells at once.
    bool answersQuestion = true;
    /// Answers the USB requests, and fills in what they ask for. Without it all succeed.
    std::function<ResultCode(USBRequest &)> answerRequest;

private:
    friend class SimulatedHIDConnection;
    friend class SimulatedHIDSystem;

    void keep(HIDReportType type, std::span<const quint8> report);
    void answer(std::span<const quint8> written);

    SimulatedMachine &machine_;
    const HIDModel model_;
    HIDReportStates states_;
    std::shared_ptr<SimulatedHIDConnection> connection_;
    std::vector<Written> written_;
    std::vector<Request> requests_;
};

} // namespace Platform
