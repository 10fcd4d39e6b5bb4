#include "Peribus/MouseAcceleration.h"

#include "Platform/Services.h"

#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

struct PointerService : Service {
    QVariantMap properties = {{"IOProviderClass", "IOHIDSystem"}};

    QVariant property(const QString &key) const override { return properties.value(key); }
    ResultCode open(quint32, std::unique_ptr<ServiceConnection> &) override { return resultUnsupported; }
};

} // namespace

TEST(MouseAcceleration, IsTheNearestStep)
{
    EXPECT_EQ(hidMouseAcceleration(), 0xB000) << "without the service";
    EXPECT_EQ(hidMouseAccelerationIndex(), 4);

    const auto service = std::make_shared<PointerService>();
    testMachine().services().publish(service);
    service->properties["HIDParameters"] = QVariantMap{{"HIDMouseAcceleration", 0x20000}};
    EXPECT_EQ(hidMouseAccelerationIndex(), 8);

    const std::pair<QVariant, int> cases[] = {{0x10000, 6}, {70000, 6},  {81920, 6},
                                              {-1, 0},      {300000, 9}, {"3", 4}};
    for (const auto &[acceleration, index] : cases) {
        service->properties["HIDMouseAcceleration"] = acceleration;
        EXPECT_EQ(hidMouseAccelerationIndex(), index) << acceleration.toString().toStdString();
    }
    testMachine().services().withdraw(service);
}
