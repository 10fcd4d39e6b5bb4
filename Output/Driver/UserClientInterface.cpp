#include "Output/Driver/UserClientInterface.h"

#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/PropertyLists/Values.h"

#include <algorithm>

using namespace Platform;

bool UserClientInterface::connect(const QVariantMap &matchingDictionary, quint32 type)
{
    if (dataPort_)
        return true;

    const auto services = Machine::current().services().matching(matchingDictionary);
    const auto accepted =
        std::ranges::find_if(services, [this](const auto &each) { return acceptService(*each); });
    if (accepted == services.end())
        return false;
    if (const ResultCode result = (*accepted)->open(type, dataPort_)) {
        logLine(formatted("0x%08X", result));
        return false;
    }
    service_ = *accepted;
    return true;
}

bool UserClientInterface::start()
{
    isRunning_ = isRunning_ || openInterface();
    return isRunning_;
}

bool UserClientInterface::stop()
{
    isRunning_ = isRunning_ && !closeInterface();
    return !isRunning_;
}

bool UserClientInterface::openInterface()
{
    const auto method = getOpenMethodIndex();
    if (!dataPort_ || !method)
        return false;

    Clock &clock = Machine::current().clock();
    const qint64 end = clock.uptime() + 5'000'000'000;
    while (dataPort_->call(*method) != resultSuccess) {
        clock.sleep(0.1);
        if (clock.uptime() >= end)
            return false;
    }
    return true;
}

bool UserClientInterface::closeInterface()
{
    const auto method = getCloseMethodIndex();
    if (!dataPort_ || !method)
        return false;
    dataPort_->call(*method);
    return true;
}

QVariant UserClientInterface::getPropertyWithKey(const QString &key, Kind kind, quint32 options) const
{
    if (!service_ || key.isEmpty() || !kind)
        return {};
    const QVariant value = propertyInTree(key, options);
    if (!kind(value))
        return {};
    return isBoolean(value) ? QVariant(quint32(value.toBool())) : value;
}

QVariant UserClientInterface::propertyInTree(const QString &key, quint32 options) const
{
    QVariant value = service_->property(key);
    if (!value.isValid() && options & AskParent) {
        if (const auto parentEntry = service_->parent())
            value = parentEntry->property(key);
        else
            logFailed("parentEntry != 0");
    }
    if (options & AskChildren) {
        for (const auto &child : service_->children()) {
            if (value.isValid())
                break;
            value = child->property(key);
        }
    }
    return value;
}

QString UserClientInterface::description() const
{
    return formatted("UserClientInterface: %@", Object::description());
}
