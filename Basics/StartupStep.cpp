#include "Basics/StartupStep.h"

const Platform::NotificationName EditorDelegateStartupStep("EditorDelegateStartupStep");

void postStartupStep(Platform::Object *sender, const QString &message)
{
    Platform::post(EditorDelegateStartupStep, sender, {{EditorDelegateStartupStepMessageKey, message}});
}
