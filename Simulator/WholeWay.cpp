#include "Simulator/WholeWay.h"

#include "Devices/Sources/SourceController.h"
#include "Output/Driver/MasterDriver.h"

using namespace Platform;

namespace
{

/// Takes the place of the driver and only tells that records came.
class TellingDriver : public Service
{
public:
    explicit TellingDriver(std::function<void()> recordsArrive) : recordsArrive_(std::move(recordsArrive)) {}

    QVariant property(const QString &key) const override
    {
        return key == "IOProviderClass" ? QVariant(MasterDriver::className) : QVariant();
    }

    ResultCode open(quint32, std::unique_ptr<ServiceConnection> &connection) override
    {
        connection = std::make_unique<Connection>(recordsArrive_);
        return resultSuccess;
    }

private:
    struct Connection : ServiceConnection {
        explicit Connection(const std::function<void()> &handler) : recordsArrive(handler) {}

        ResultCode call(quint32 method, std::span<const quint64>, QByteArrayView) override
        {
            if (method == MasterDriver::TaskRecords)
                recordsArrive();
            return resultSuccess;
        }
        const std::function<void()> recordsArrive;
    };

    const std::function<void()> recordsArrive_;
};

constexpr int blocksBetween = 18;

} // namespace

WholeWay::WholeWay(SimulatedMachine &machine, const QString &lastBlock, std::function<void()> reportArrives,
                   std::function<void()> recordsArrive)
    : machine_(machine), scenario_(machine), reportArrives_(std::move(reportArrives))
{
    scenario_.performAll(R"(device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
page "Chain"
block key Button control=pad:9/1)");
    scenario_.perform("block last " + lastBlock);
    QString wire = "key";
    for (int i = 0; i < blocksBetween; ++i) {
        scenario_.perform(QString("block not%1 NOT \"Input Count\"=1").arg(i));
        wire += QString(">not%1").arg(i);
    }
    scenario_.perform("wire " + wire + ">last");
    scenario_.performAll("start\nplug pad");
    machine_.services().publish(std::make_shared<TellingDriver>(std::move(recordsArrive)));
    // Where threads run freely, nobody else waits until the pad is open.
    const auto &sources = SourceController::sharedSourceController().allSources();
    do
        machine_.settle();
    while (sources.empty() || !sources.front()->active());
}

void WholeWay::press()
{
    SimulatedHID &pad = scenario_.device("pad");
    machine_.mainLoop().callLater(reportArrives_);
    pad.sendReport(QByteArray(1, 1));
    machine_.settle();
    pad.sendReport(QByteArray(1, 0));
    machine_.settle();
}
