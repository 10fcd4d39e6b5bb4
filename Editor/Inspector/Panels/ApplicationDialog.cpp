#include "Editor/Inspector/Panels/ApplicationDialog.h"

#include "Applications/ApplicationFiles.h"
#include "Basics/Localizers.h"
#include "Editor/Shared/EditorResources.h"
#include "Kit/CellList.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"
#include "Platform/Folders.h"
#include "Platform/Machine.h"

#include <QApplication>
#include <QFileDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTreeWidget>

using namespace Layout;
using namespace Platform;

namespace Inspector
{

namespace
{

class ApplicationDialog : public QDialog
{
public:
    ApplicationDialog(QWidget *parent, const QString &message, ApplicationUse use,
                      const std::function<void(const QStringList &)> &chosen)
        : QDialog(parent)
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle(localized("Applications"));
        search_->setAccessibleName(localized("Search"));
        search_->setPlaceholderText(localized("Search"));
        if (use == ApplicationUse::OpenFile)
            list_->view().setSelectionMode(QAbstractItemView::SingleSelection);
        const auto browse = [=, this] {
            choosePath(this, message, "/usr/bin", false, [=, this](const QString &path) {
                if (use == ApplicationUse::Condition ? canBeFollowed(path) : isApplicationFile(path)) {
                    reject();
                    chosen({path});
                } else {
                    message_->setText(localized("\"%@\" is no program.", path.section('/', -1)));
                }
            });
        };
        message_->setText(message);
        QPushButton *choose = Widgets::button(localized("Choose"), [this] { accept(); });
        QPushButton *cancel = Widgets::button(localized("Cancel"), [this] { reject(); });
        fill(*this,
             column({message_, search_, growing(list_),
                     row({Widgets::button(localized("Browse…"), browse), stretch,
                          Widgets::dialogButtons(choose, cancel)})}),
             edge);
        resize(380, 440);

        list_->selectionChanged = [=, this] { choose->setEnabled(!list_->selectedKeys().isEmpty()); };
        search_->installEventFilter(this);
        connect(search_, &QLineEdit::textChanged, this, &ApplicationDialog::listMatches);
        connect(&list_->view(), &QTreeWidget::itemDoubleClicked, this, &QDialog::accept);
        connect(this, &QDialog::accepted, this, [=, this] {
            if (const QStringList paths = QVariant(list_->selectedKeys()).toStringList(); !paths.isEmpty())
                chosen(paths);
        });
        listMatches({});
        Machine::current().threads().read("Applications", [self = std::weak_ptr(self_)]() -> Threads::Call {
            return [self, installed = installedApplications()] {
                if (const auto dialog = self.lock())
                    (*dialog)->take(installed);
            };
        });
    }

private:
    void take(const std::vector<DesktopEntry> &installed)
    {
        for (const DesktopEntry &entry : installed)
            all_.push_back(
                {entry.path, {{entry.localizedName, {}, applicationIconNamed(entry.icon), entry.path}}});
        std::ranges::sort(all_, {}, [](const auto &row) { return row.cells[0].value.toString().toLower(); });
        listMatches(search_->text());
    }

    /// From the search field Down and Up lead through the matches.
    bool eventFilter(QObject *, QEvent *event) override
    {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
        return (key == Qt::Key_Down || key == Qt::Key_Up) && QApplication::sendEvent(&list_->view(), event);
    }

    /// A few letters and Return are enough.
    void listMatches(const QString &text)
    {
        const QString letters = text.trimmed();
        std::vector<CellList::Row> rows;
        std::ranges::copy_if(all_, std::back_inserter(rows), [&](const CellList::Row &row) {
            return row.cells[0].value.toString().contains(letters, Qt::CaseInsensitive);
        });
        list_->setRows(rows);
        // The first that begins with them, or else the first.
        const auto meant = std::ranges::max_element(rows, {}, [&](const CellList::Row &row) {
            return row.cells[0].value.toString().startsWith(letters, Qt::CaseInsensitive);
        });
        list_->select(text.isEmpty() || rows.empty() ? QVariantList() : QVariantList{meant->key});
        list_->selectionChanged();
    }

    /// For the files of applications, any of which may be on a network share that hangs.
    const std::shared_ptr<ApplicationDialog *> self_ = std::make_shared<ApplicationDialog *>(this);
    std::vector<CellList::Row> all_;
    QLabel *message_ = Widgets::label();
    QLineEdit *search_ = new QLineEdit;
    CellList *list_ = new CellList(localized("Installed Applications"), {{}});
};

} // namespace

QIcon applicationIcon(const QString &path)
{
    return applicationIconNamed(EditorResources::sharedResources().iconNameForApplication(path));
}

QIcon applicationIconNamed(const QString &name)
{
    const QIcon icon = EditorResources::iconOfEntry(name);
    return icon.isNull() ? Look::listIcon("ElementIcon/Application") : icon;
}

QWidget *chooseApplications(QWidget *parent, const QString &message, ApplicationUse use,
                            const std::function<void(const QStringList &)> &chosen)
{
    auto *dialog = new ApplicationDialog(parent, message, use, chosen);
    dialog->open();
    return dialog;
}

QWidget *choosePath(QWidget *parent, const QString &title, const QString &start, bool isFolder,
                    const std::function<void(const QString &)> &chosen)
{
    const QFileInfo item(start);
    auto *dialog = new QFileDialog(parent, title,
                                   item.isDir()    ? start
                                   : item.exists() ? item.path()
                                                   : Folders::home());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(isFolder ? QFileDialog::Directory : QFileDialog::ExistingFile);
    dialog->setOption(QFileDialog::ShowDirsOnly, isFolder);
    dialog->setSupportedSchemes({"file"});
    QObject::connect(dialog, &QFileDialog::fileSelected, parent, [chosen](const QString &path) {
        if (!path.isEmpty())
            chosen(path);
    });
    dialog->open();
    return dialog;
}

} // namespace Inspector
