#include "Editor/Report/ProfileController.h"

#include "Basics/Localizers.h"
#include "Editor/Report/ProfilePages.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/SavePanel.h"
#include "Kit/Layout.h"
#include "Kit/TextArea.h"
#include "Kit/VXSplitView.h"
#include "Kit/Widgets.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Folders.h"
#include "Platform/Machine.h"

#include <QMessageBox>
#include <QProgressBar>
#include <QTreeWidget>

using namespace Platform;

ProfileController::ProfileController(QWidget *mainWindow)
    : QWidget(mainWindow, Qt::Tool),
      date_(Widgets::label()),
      message_(Widgets::label()),
      progress_(new QProgressBar),
      outline_(new QTreeWidget),
      information_(new StyledTextArea)
{
    setWindowTitle(localized("Gantrix Profile"));
    closeByKeys(*this, {QKeySequence::Close, Qt::Key_Escape});
    date_->setWordWrap(false);
    message_->setAccessibleName(localized("Status"));
    message_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    progress_->setAccessibleName(localized("Gathering"));
    progress_->setRange(0, 0);
    progress_->setMaximumWidth(80);
    outline_->setAccessibleName(localized("Pages"));
    outline_->setHeaderHidden(true);
    outline_->setMinimumWidth(150);
    information_->setAccessibleName(localized("Information"));
    information_->setReadOnly(true);
    information_->setUndoRedoEnabled(false);
    information_->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    information_->document()->setDocumentMargin(Layout::edge);
    information_->setMinimumWidth(200);

    auto *split = new VXSplitView(Qt::Horizontal, 1);
    for (QFrame *pane : std::initializer_list<QFrame *>{outline_, information_}) {
        pane->setFrameShape(QFrame::NoFrame);
        split->addWidget(pane);
    }
    split->setStretchFactor(1, 1);
    split->setDividerPositions({224});

    using namespace Layout;
    QPushButton *save = Widgets::button(localized("Save…"), [this] { doSave(); });
    fill(*this, column({bar({date_, progress_, growing(message_), save}), growing(split)}, 0));
    resize(900, 600);

    connect(outline_, &QTreeWidget::currentItemChanged, this, [this] { showSelectedPage(true); });
    observations_.observe(ProfileEntryContentWasUpdated, [this](const Notification &notice) {
        if (notice.sender == selectedEntry())
            showSelectedPage(false);
    });
}

/// Whoever quits while a profile is being saved gets it all the same. Every command has its time limit.
ProfileController::~ProfileController()
{
    outline_->disconnect(this);
    isLastWindow_ = true;
    if (!saves_.empty())
        Machine::current().mainLoop().run();
}

void ProfileController::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        buildPages();
}

void ProfileController::buildPages()
{
    const QDateTime moment = dateTimeOf(now()).toLocalTime();
    date_->setText(QLocale().toString(moment.date()) + ", " +
                   QLocale().toString(moment.time(), QLocale::ShortFormat));
    if (saves_.empty())
        message_->clear();
    entries_.clear();
    outline_->clear();
    const auto add = [this](auto *parent, const ProfilePage &page) {
        auto *row = new QTreeWidgetItem(parent, {page.title});
        row->setSizeHint(0, {0, std::max(Layout::rowHeight, fontMetrics().height())});
        entries_.try_emplace(row, page);
        return row;
    };
    for (const auto &[header, children] : ProfilePages::sections()) {
        QTreeWidgetItem *parent = add(outline_, header);
        for (const ProfilePage &child : children)
            add(parent, child);
    }
    outline_->expandAll();
    outline_->setCurrentItem(outline_->topLevelItem(0));
    outline_->setFocus();
}

ProfileEntry *ProfileController::selectedEntry()
{
    const auto found = entries_.find(outline_->currentItem());
    return found == entries_.end() ? nullptr : &found->second;
}

void ProfileController::showSelectedPage(bool refresh)
{
    ProfileEntry *entry = selectedEntry();
    const ProfileText *text = entry ? entry->latestContent(refresh) : nullptr;
    progress_->setVisible(!text);
    if (text) {
        text->showIn(*information_->document());
        information_->moveCursor(QTextCursor::Start);
    }
}

void ProfileController::doSave()
{
    auto *panel = new SavePanel(this, localized("Save Profile"), localized("Archives"),
                                Folders::home() + '/' + localized("Gantrix Profile") + ".tgz");
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->addNote(localized(
        "Besides these pages and the logs, the archive holds your settings and your programming, with all "
        "its texts and scripts. Give it only to someone who may read them."));
    connect(panel, &QFileDialog::fileSelected, this, &ProfileController::saveTo);
    panel->open();
}

void ProfileController::saveTo(const QString &path)
{
    post(EditorDelegateAboutToSave);
    const QString name = QFileInfo(path).fileName();
    message_->setText(localized("Saving \"%@\"…", name));
    const auto save = saves_.emplace(saves_.end());
    save->emplace(path, [=, this](const ProfileArchive::Result &result) {
        message_->setText(result.failure.isEmpty() ? localized("\"%@\" was saved.", name) : QString());
        saves_.erase(save);
        QWidget *window = isVisible() ? this : nullptr;
        QMessageBox *alert = nullptr;
        if (!result.failure.isEmpty())
            alert = makeAlert(localized("\"%@\" could not be saved.", name), result.failure, window);
        else if (!result.missing.isEmpty())
            alert = makeAlert(localized("\"%@\" was saved, but without these files:", name),
                              result.missing.join('\n'), window);
        if (alert)
            isLastWindow_ ? void(alert->exec()) : alert->open();
        if (isLastWindow_ && saves_.empty())
            Machine::current().mainLoop().stop();
    });
}
