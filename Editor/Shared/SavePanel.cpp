#include "Editor/Shared/SavePanel.h"

#include "Kit/Widgets.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

SavePanel::SavePanel(QWidget *parent, const QString &title, const QString &kind, const QString &proposedPath)
    : QFileDialog(parent, title), ending_('.' + QFileInfo(proposedPath).suffix())
{
    setOption(DontUseNativeDialog);
    setAcceptMode(AcceptSave);
    setNameFilter(kind + " (*" + ending_ + ')');
    selectFile(proposedPath);
}

void SavePanel::addNote(const QString &text)
{
    if (auto *grid = qobject_cast<QGridLayout *>(layout()))
        grid->addWidget(Widgets::label(text), grid->rowCount(), 0, 1, -1);
}

void SavePanel::accept()
{
    auto *name = findChild<QLineEdit *>("fileNameEdit");
    const QString path = selectedFiles().value(0);
    if (name && !name->text().isEmpty() && !path.endsWith(ending_) && !QFileInfo(path).isDir())
        name->setText(name->text() + ending_);
    // It may ask whether to replace a file. Plasma's message box crashes when its title bar closes it.
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    QFileDialog::accept();
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs, false);
}
