#include "Editor/Forms/FormTrial.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/PropertyLists/Values.h"
#include "Support/Windows.h"

#include <QColorDialog>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QRegularExpression>
#include <QSlider>

using namespace Forms;
using namespace Platform;

namespace
{

/// All that the user can read off the widgets.
QVariantList faceOf(const QWidget &form)
{
    QVariantList face;
    for (const QWidget *widget : form.findChildren<QWidget *>())
        for (const char *property : {"text", "plainText", "checked", "currentText", "enabled"})
            if (widget->window() == form.window() && widget->isVisibleTo(&form))
                face << widget->property(property);
    for (const QSlider *slider : form.findChildren<QSlider *>())
        face << slider->value();
    return face;
}

std::vector<Choice> choicesOf(const Control &row, const Values &values)
{
    if (const auto *box = std::get_if<CheckBox>(&row.kind))
        return {{box->off}, {box->on}};
    if (const auto *radio = std::get_if<RadioButtons>(&row.kind))
        return radio->choices(values);
    const auto *popUp = std::get_if<PopUp>(&row.kind);
    return popUp ? popUp->choices(values) : std::vector<Choice>();
}

/// A box that is on stores the greater value, unless its title is the contrary of the setting.
bool saysTheContrary(const Control &box) { return QByteArray(box.property).endsWith("ReportAll"); }

Values changesFor(const Control &row, const QVariant &value, const Values &own)
{
    return row.write ? row.write(value, own) : Values{{row.property, value}};
}

std::vector<const ControlView *> settableViews(const PropertiesController &form)
{
    std::vector<const ControlView *> views;
    for (size_t index = 0; index < form.controls().size(); ++index) {
        const Control &row = form.controls()[index];
        if ((row.property || row.write) && !holds_alternative<Custom>(row.kind) &&
            !holds_alternative<Remark>(row.kind))
            views.push_back(form.viewAt(index));
    }
    return views;
}

qsizetype wordsInCommon(const QString &title, const QString &line)
{
    static const QRegularExpression gaps("\\W+");
    const QStringList value = line.section(": ", -1).toLower().split(gaps);
    return std::ranges::count_if(title.toLower().split(gaps, Qt::SkipEmptyParts),
                                 [&](const QString &word) { return value.contains(word); });
}

/// What a block says of itself after each choice must not sound like another one.
void expectAsChosen(const std::vector<Choice> &choices, const std::vector<QStringList> &said)
{
    for (size_t index = 0; index < said.size(); ++index)
        for (const QString &line : said[index]) {
            const auto hasLine = [&](const QStringList &each) {
                return each.isEmpty() || each.contains(line);
            };
            if (std::ranges::all_of(said, hasLine))
                continue;
            const QString chosen = choices[index].text();
            for (const Choice &other : choices)
                EXPECT_LE(wordsInCommon(other.text(), line), wordsInCommon(chosen, line))
                    << qPrintable(chosen) << " became " << qPrintable(line);
        }
}

/// Where a block says something under a control's label, that is what the control changes.
void expectUnderItsLabel(const QString &label, const std::vector<QStringList> &said)
{
    QStringList lines;
    for (const QStringList &each : said)
        lines << each.filter(QRegularExpression("^" + QRegularExpression::escape(label) + ": "));
    if (!label.isEmpty() && lines.size() > 1) {
        EXPECT_GT(QSet<QString>(lines.begin(), lines.end()).size(), 1) << qPrintable(lines.first());
    }
}

/// -1 for none.
qsizetype shownChoice(const ControlView &view)
{
    if (const auto *box = view.findChild<QCheckBox *>())
        return std::array{0, -1, 1}[size_t(box->checkState())];
    if (const auto *popUp = view.findChild<QComboBox *>())
        return popUp->currentIndex();
    const auto buttons = view.findChildren<QAbstractButton *>();
    const auto checked = std::ranges::find_if(buttons, &QAbstractButton::isChecked);
    return checked == buttons.end() ? -1 : checked - buttons.begin();
}

} // namespace

void FormTrial::type(QWidget &field, const QString &text)
{
    field.setFocus();
    QTest::keySequence(&field, QKeySequence::SelectAll);
    if (text.isEmpty())
        QTest::keyClick(&field, Qt::Key_Backspace);
    for (const QChar character : text) {
        QTest::keyClick(&field, character.toLatin1());
        settle();
    }
}

void FormTrial::choose(QComboBox &popUp, int index)
{
    popUp.setCurrentIndex(index);
    Q_EMIT popUp.activated(index);
}

/// A control that depends on others must come within reach by a choice in one of these.
bool FormTrial::bringIntoReach(const ControlView &view) const
{
    const auto isInReach = [&] {
        settle();
        form.showTabOf(view);
        return view.isEnabled() && view.isVisibleTo(&form);
    };
    if (isInReach())
        return true;
    for (const ControlView *other : settableViews(form))
        for (const Choice &choice : choicesOf(other->control(), form.values())) {
            const Control &row = other->control();
            if (choice.value.isValid())
                form.write([&](const Values &own) { return changesFor(row, choice.value, own); }, nullptr,
                           row.onlyFor);
            if (isInReach())
                return true;
        }
    return false;
}

void FormTrial::operate(const ControlView &view) const
{
    if (auto *line = view.findChild<QLineEdit *>()) {
        const int shown = line->text().toInt();
        const QString text = QString::number(shown > 17 ? shown - 1 : shown == 17 ? 18 : 17);
        type(*line, text);
        QTest::keyClick(line, Qt::Key_Return);
        EXPECT_EQ(line->text(), text);
    } else if (auto *lines = view.findChild<QPlainTextEdit *>()) {
        type(*lines, "17");
    } else if (auto *box = view.findChild<QCheckBox *>()) {
        box->click();
    } else if (auto *popUp = view.findChild<QComboBox *>()) {
        choose(*popUp, popUp->currentIndex() == 0 ? popUp->count() - 1 : 0);
    } else if (auto *slider = view.findChild<QSlider *>()) {
        QTest::keyClick(slider, slider->value() == slider->maximum() ? Qt::Key_Home : Qt::Key_End);
    } else if (holds_alternative<ColorWell>(view.control().kind)) {
        view.findChild<QPushButton *>()->click();
        auto *dialog = view.findChild<QColorDialog *>();
        dialog->setCurrentColor(QColor(17, 34, 51));
        dialog->accept();
    } else {
        const auto buttons = view.findChildren<QRadioButton *>();
        (buttons.first()->isChecked() ? buttons.last() : buttons.first())->click();
    }
    settle();
}

void FormTrial::everyControlChangesItsSetting() const
{
    for (const QWidget *widget : form.findChildren<QWidget *>())
        if (widget->inherits("QPushButton") || widget->inherits("QCheckBox") ||
            widget->inherits("QRadioButton") || widget->inherits("QComboBox")) {
            EXPECT_FALSE(widget->focusPolicy() & Qt::ClickFocus) << qPrintable(widget->accessibleName());
        }
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    for (const ControlView *view : settableViews(form)) {
        const Control &row = view->control();
        SCOPED_TRACE(row.property ? row.property : qPrintable(view->focusProxy()->accessibleName()));
        EXPECT_NE(view->focusProxy()->accessibleName(), "");
        if (!row.property && !row.read)
            ADD_FAILURE() << "It is written but not read";
        if (!bringIntoReach(*view)) {
            // Only what the objects are, and not what is chosen in them, may keep it out of reach.
            EXPECT_TRUE(row.onlyFor || row.shownWhen || row.enabledWhen);
            continue;
        }
        const std::vector<Values> before = form.subject().valuesOfEach(row.onlyFor);
        const QVariantList valuesBefore = view->valueOfEach(), face = faceOf(form);
        ASSERT_TRUE(valuesBefore.first().isValid());
        undoManager->removeAllActions();
        UndoStep::begin();

        operate(*view);
        const std::vector<Values> after = form.subject().valuesOfEach(row.onlyFor);
        for (size_t i = 0; i < before.size(); ++i) {
            const QVariant value = view->valueOfEach()[qsizetype(i)];
            EXPECT_NE(value, valuesBefore[qsizetype(i)]);
            if (const auto *box = view->findChild<QCheckBox *>(); box && row.property) {
                const bool isMore = after[i][row.property].toInt() > before[i][row.property].toInt();
                EXPECT_EQ(isMore, box->isChecked() != saysTheContrary(row)) << qPrintable(box->text());
            }
            const Values meant = changesFor(row, value, before[i]);
            for (const QString &key : after[i].keys())
                if (!meant.contains(key) && !derived.contains(key)) {
                    EXPECT_TRUE(after[i][key] == before[i][key] || areEqual(after[i][key], before[i][key]))
                        << qPrintable(key);
                }
        }
        if (form.elements().empty())
            continue;
        undoManager->undo();
        settle();
        EXPECT_FALSE(undoManager->canUndo());
        EXPECT_TRUE(std::ranges::equal(form.subject().valuesOfEach(row.onlyFor), before,
                                       [](const Values &a, const Values &b) { return areEqual(a, b); }));
        EXPECT_EQ(faceOf(form), face);
    }
}

void FormTrial::everyChoiceIsStoredAndShown() const
{
    for (const ControlView *view : settableViews(form)) {
        const Control &row = view->control();
        if (choicesOf(row, form.values()).empty() || !bringIntoReach(*view))
            continue;
        SCOPED_TRACE(row.property ? row.property : qPrintable(view->focusProxy()->accessibleName()));
        EXPECT_GE(shownChoice(*view), 0);
        const std::vector<Choice> choices = choicesOf(row, form.values());
        const auto buttons = view->findChildren<QAbstractButton *>();
        auto *popUp = view->findChild<QComboBox *>();
        std::vector<QStringList> said(choices.size());
        for (int index = 0; index < std::ssize(choices); ++index) {
            if (!choices[size_t(index)].value.isValid())
                continue;
            if (shownChoice(*view) != index)
                popUp ? choose(*popUp, index)
                      : buttons[holds_alternative<CheckBox>(row.kind) ? 0 : index]->click();
            settle();
            EXPECT_EQ(shownChoice(*view), index);
            for (const QVariant &each : view->valueOfEach())
                EXPECT_TRUE(areEqual(each, choices[size_t(index)].value)) << index;
            if (!form.elements().empty())
                said[size_t(index)] = form.elements().front()->settingsLines();
        }
        expectAsChosen(choices, said);
        expectUnderItsLabel(row.label ? localized(row.label) : QString(), said);
        if (form.elements().size() < 2 || row.whereDiffering != Shown::None || choices.size() < 2)
            continue;
        CorvaneElement &last = *form.elements().back();
        const Values own = form.subject().valuesOfEach().back();
        const Values changes = changesFor(row, shownChoice(*view) == 0 ? 1 : choices.front().value, own);
        for (const QString &property : changes.keys())
            last.doChange(property, changes[property]);
        settle();
        if (view->isEnabled()) {
            EXPECT_EQ(shownChoice(*view), -1) << "where the objects differ";
        }
        last.setProperties(own);
    }
}

int excessWidth(const QWidget &form, int room) { return std::max(form.minimumSizeHint().width() - room, 0); }

void takeSheetPalette()
{
    if (qEnvironmentVariableIsSet("WINDOW_SHEETS_DARK"))
        QApplication::setPalette(QPalette(QColor(0x31, 0x36, 0x3B), QColor(0x2A, 0x2E, 0x32)));
}

void saveSheet(const QString &name, const QList<QPixmap> &pictures)
{
    if (!qEnvironmentVariableIsSet("WINDOW_SHEETS"))
        return;
    QSize cell;
    for (const QPixmap &picture : pictures)
        cell = cell.expandedTo(picture.size() + QSize(6, 6));
    const int across = std::clamp(2000 / cell.width(), 1, int(pictures.size()));
    QPixmap sheet(cell.width() * across, cell.height() * int((pictures.size() + across - 1) / across));
    sheet.fill(Qt::gray);
    QPainter painter(&sheet);
    for (int i = 0; i < pictures.size(); ++i)
        painter.drawPixmap(i % across * cell.width(), i / across * cell.height(), pictures[i]);
    EXPECT_TRUE(sheet.save(qEnvironmentVariable("WINDOW_SHEETS") + '/' + name + ".png"));
}
