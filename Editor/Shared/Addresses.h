#pragma once

#include <QUrl>

/// Where the program's maker is on the web. Each address is a user default, and without one a setting of the
/// build. Whatever leads to an address that is empty is not shown.
namespace Addresses
{

QUrl website();    ///< "WebsiteURL", GANTRIX_WEBSITE_URL
QUrl userForum();  ///< "UserForumURL", GANTRIX_USER_FORUM_URL
QUrl updateFeed(); ///< "UpdateFeedURL", GANTRIX_UPDATE_FEED_URL

} // namespace Addresses
