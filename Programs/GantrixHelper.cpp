#include "Engine/GantrixHelper.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Preferences.h"

#include <QCoreApplication>

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    Platform::UserDefaults::start("com.halvex.GantrixHelper", application.arguments());
    Platform::LinuxMachine machine;
    return application.arguments().contains("--check") ? GantrixHelper::check() : GantrixHelper::run();
}
