#pragma once

#include <QVariant>

/// What clients keep with a device or an element. An object that itself holds the device belongs here as a
/// `std::weak_ptr`, or neither ever goes.
class UserInfo
{
public:
    QVariant userInfo(const QString &key) const { return userInfo_.value(key); }
    /// An invalid value removes the entry.
    void setUserInfo(const QVariant &value, const QString &key)
    {
        if (value.isValid())
            userInfo_.insert(key, value);
        else
            userInfo_.remove(key);
    }

private:
    QVariantMap userInfo_;
};
