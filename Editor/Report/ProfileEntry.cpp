#include "Editor/Report/ProfileEntry.h"

#include "Platform/Machine.h"

using namespace Platform;

const NotificationName ProfileEntryContentWasUpdated{"ProfileEntryContentWasUpdated"};

const ProfileText *ProfileEntry::latestContent(bool refresh)
{
    if (refresh && !task_ && !(content_ && page_.isReadOnce)) {
        if (page_.command.isEmpty())
            content_ = page_.compose({});
        else
            task_ = Machine::current().launcher().runCommand(
                page_.command, page_.timeLimit,
                [this](const CommandResult &result) { commandDidEnd(result); });
    }
    return content_ && !task_ ? &*content_ : nullptr;
}

void ProfileEntry::commandDidEnd(const CommandResult &result)
{
    const bool namesCommand = !page_.failure.isEmpty();
    hasFailed_ = namesCommand && result.output.isEmpty() && !result.failure.isEmpty();
    content_.emplace();
    if (namesCommand)
        content_->addHeading(page_.command.join(' '));
    if (hasFailed_)
        content_->add(ProfileText::Body,
                      (result.hasEnded && !page_.nothing.isEmpty() ? page_.nothing : page_.failure) + "\n\n" +
                          result.failure);
    else
        content_->add(page_.compose(QString::fromUtf8(result.output)));
    task_.reset();
    post(ProfileEntryContentWasUpdated, this);
}
