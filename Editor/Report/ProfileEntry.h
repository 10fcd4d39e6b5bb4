#pragma once

#include "Editor/Report/ProfileText.h"
#include "Platform/Launcher.h"
#include "Platform/Notifications.h"

#include <optional>

/// The command of the entry that sends it has ended, and its text is new.
extern const Platform::NotificationName ProfileEntryContentWasUpdated;

/// How a page of the profile is gathered.
struct ProfilePage {
    QString title;
    /// Makes the page of what the command has put out.
    std::function<ProfileText(const QString &output)> compose;
    QStringList command = {}; ///< none: the page is ready at once
    double timeLimit = 5;
    QString failure = {}; ///< shown below the command when it fails without any output
    QString nothing = {}; ///< the same for one that fails when it finds nothing
    bool isReadOnce = false;
};

/// A page with its text.
class ProfileEntry : public Platform::Object
{
public:
    explicit ProfileEntry(ProfilePage page) : page_(std::move(page)) {}

    const QString &title() const { return page_.title; }
    /// Null while the text is being gathered, which a refresh starts unless it has begun.
    const ProfileText *latestContent(bool refresh);
    /// The text only says that there is none.
    bool hasFailed() const { return hasFailed_; }

private:
    void commandDidEnd(const Platform::CommandResult &result);

    const ProfilePage page_;
    std::optional<ProfileText> content_;
    std::unique_ptr<Platform::RunningCommand> task_;
    bool hasFailed_ = false;
};
