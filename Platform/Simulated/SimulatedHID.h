#pragma once

#include "Platform/HIDPresence.h"
#include "Platform/HIDReportStates.h"

namespace Platform
{

class SimulatedMachine;
class SimulatedHIDConnection;

class SimulatedHIDSystem : public HIDPresence
{
public:
    using HIDPresence::HIDPresence;
    QStringList problems() const override;

private:
    friend class SimulatedHID;
};

/// What is written on a device, and how it describes its reports.
struct HIDModel {
    quint16 vendorID = 0;
    quint16 productID = 0;
    QString manufacturer;
    QString product;
    QByteArray descriptor;
    QString serialNumber = {};
    quint16 version = 0x0100;
    QString transport = "USB";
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

    /// Sends an input report as it is on the wire. Unless the device is attached and open this only says how
    /// its controls stand.
    void sendReport(const QByteArray &report);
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
    /// Answers the USB requests, and fills in what they ask for. Without it all succeed.
    std::function<ResultCode(USBRequest &)> answerRequest;

private:
    friend class SimulatedHIDConnection;

    void keep(HIDReportType type, std::span<const quint8> report);

    SimulatedMachine &machine_;
    const HIDModel model_;
    HIDReportStates states_;
    std::shared_ptr<SimulatedHIDConnection> connection_;
    std::vector<Written> written_;
    std::vector<Request> requests_;
};

} // namespace Platform
