#include "Support/TestMachine.h"

#include "Platform/Folders.h"
#include "Platform/TemporaryRoot.h"

#include <QDir>

#ifdef WITH_WINDOWS
#include <QApplication>
#endif

#include <gtest/gtest.h>

namespace
{
Platform::SimulatedMachine *machine;
}

Platform::SimulatedMachine &testMachine() { return *machine; }

/// Every test program keeps its files in a folder of its own, which goes when it ends.
int main(int argc, char **argv)
{
    // Tests expect English texts and numbers, also of the C library and of the programs that they start.
    qputenv("LC_ALL", "C.UTF-8");
    qunsetenv("LANGUAGE");
    testing::InitGoogleTest(&argc, argv);
    const Platform::TemporaryRoot root;
    // The programs that tests start have that home folder, and must find the same files in it.
    for (const char *ofTheUser : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME"})
        qunsetenv(ofTheUser);
    // Nor have they a business on the user's bus. Where there is none, libdbus would start one that stays.
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
#ifdef WITH_WINDOWS
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
#endif
    Platform::SimulatedMachine simulated;
    machine = &simulated;
    const int result = RUN_ALL_TESTS();
    QDir(Platform::Folders::inMemory(root.path())).removeRecursively();
    return result;
}
