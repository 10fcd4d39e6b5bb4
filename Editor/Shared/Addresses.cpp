#include "Editor/Shared/Addresses.h"

#include "Platform/Preferences.h"

namespace
{

QUrl address(const QString &key, const QString &builtIn)
{
    const QVariant chosen = Platform::UserDefaults::value(key);
    return QUrl((chosen.isValid() ? chosen.toString() : builtIn).trimmed());
}

} // namespace

QUrl Addresses::website() { return address("WebsiteURL", WEBSITE_URL); }

QUrl Addresses::userForum() { return address("UserForumURL", USER_FORUM_URL); }

QUrl Addresses::updateFeed() { return address("UpdateFeedURL", UPDATE_FEED_URL); }
