#include "Editor/Forms/PropertiesController.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/CorvaneUndoManager.h"

#include <QBoxLayout>
#include <QLabel>
#include <QScopedValueRollback>
#include <QTabWidget>

using namespace Inspector;
using namespace Platform;

namespace
{

constexpr int gap = 6;
constexpr int narrowestLabel = 88;
constexpr int widestLabel = 120;
constexpr int rowHeight = 26;

QString labelOf(const Control &control)
{
    return control.label ? localized("%@:", localized(control.label)) : "";
}

QVBoxLayout *makeColumn(QWidget *widget, int topMargin = 0)
{
    auto *column = new QVBoxLayout(widget);
    column->setContentsMargins(0, topMargin, 0, 0);
    column->setSpacing(gap);
    column->setAlignment(Qt::AlignTop);
    return column;
}

} // namespace

PropertiesController::PropertiesController(const Panel &panel, Elements elements, QVariantMap &memory)
    : elements_(std::move(elements)),
      values_(PropertyHolder::commonPropertiesOfObjects({elements_.begin(), elements_.end()}))
{
    if (std::ranges::all_of(elements_, [&](const auto &element) {
            return qstrcmp(element->classOf().name, panel.withoutControls) == 0;
        }))
        return;
    layOut(panel, memory);
    updateViews();
    updateToolTips();

    const auto follow = [this](const Notification &) { updateLater(); };
    for (const auto &element : elements_)
        observations_.observeAll(element.get(), follow);
    observations_.observe(ChoicesChanged, follow);
    observations_.observe(NotificationName("PrefsControllerPrefsChanged"),
                          [this](const Notification &) { updateToolTips(); });
}

/// A field that goes with the focus in it would tell its half-destroyed view that editing has ended.
PropertiesController::~PropertiesController()
{
    for (QWidget *widget : findChildren<QWidget *>())
        widget->clearFocus();
}

QVariantMap &PropertiesController::sharedMemory()
{
    static QVariantMap memory;
    return memory;
}

void PropertiesController::layOut(const Panel &panel, QVariantMap &memory)
{
    int labelWidth = narrowestLabel;
    for (const Control &control : panel.controls)
        if (const int width = fontMetrics().horizontalAdvance(labelOf(control)) + 1; width <= widestLabel)
            labelWidth = std::max(labelWidth, width);

    QVBoxLayout *column = makeColumn(this);
    QTabWidget *tabs = nullptr;
    for (const Control &control : panel.controls) {
        if (const auto *tab = std::get_if<Tab>(&control.kind)) {
            if (!tabs) {
                column->addWidget(tabs = new QTabWidget);
                tabs->setDocumentMode(true);
            }
            auto *page = new QWidget;
            column = makeColumn(page, 2 * gap);
            tabs->addTab(page, localized(tab->title));
            continue;
        }
        ControlView *view = ControlView::make(*this, control);
        rows_.push_back({view, withLabel(view, labelWidth)});
        column->addWidget(rows_.back().whole);
    }
    if (tabs) {
        const QString key = QString(panel.name) + "_LastTabViewItemIndex";
        tabs->setCurrentIndex(memory.value(key).toInt());
        connect(tabs, &QTabWidget::tabBarClicked, this, [this] { aboutToSave(); });
        connect(tabs, &QTabWidget::currentChanged, this, [&memory, key](int index) {
            if (index >= 0)
                memory[key] = sharedMemory()[key] = index;
        });
    }
}

/// The label stands beside its control where both have room, else above it.
QWidget *PropertiesController::withLabel(ControlView *view, int labelWidth)
{
    const Control &control = view->control();
    const bool continuesRowAbove =
        std::holds_alternative<NumberField>(control.kind) || std::holds_alternative<PopUp>(control.kind);
    const bool hasRoom = view->neededWidth() <= formWidth - labelWidth - gap;
    if (!control.label && !(continuesRowAbove && hasRoom))
        return view;

    auto *whole = new QWidget;
    auto *label = new QLabel(labelOf(control));
    label->setBuddy(view);
    const bool isBeside = hasRoom && label->sizeHint().width() <= labelWidth;
    auto *layout = new QBoxLayout(isBeside ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, whole);
    layout->setContentsMargins({});
    layout->setSpacing(isBeside ? gap : 0);
    label->setMinimumHeight(rowHeight);
    if (isBeside) {
        label->setFixedWidth(labelWidth);
        label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    }
    layout->addWidget(label, 0, Qt::AlignTop);
    layout->addWidget(view, isBeside ? 1 : 0);
    return whole;
}

ControlView &PropertiesController::neighbour(const ControlView &view, int offset) const
{
    return *rows_.at(size_t(std::ranges::find(rows_, &view, &Row::view) - rows_.begin() + offset)).view;
}

void PropertiesController::write(const std::function<void(CorvaneElement &)> &change, const ControlView *run)
{
    // This edit must not join what was done to the object on its page.
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    if (!std::exchange(hasWritten_, true))
        undoManager->clearLastTargetAndSelector();

    const QScopedValueRollback writing(localChange_, true);
    const auto changeAll = [&] {
        for (const auto &element : elements_)
            change(*element);
    };
    elements_.size() > 1 ? undoManager->editSeveral(changeAll, run) : changeAll();
    updateViews();
}

void PropertiesController::updateLater()
{
    if (localChange_ || std::exchange(isUpdateDue_, true))
        return;
    QMetaObject::invokeMethod(this, &PropertiesController::updateViews, Qt::QueuedConnection);
}

void PropertiesController::updateViews()
{
    isUpdateDue_ = false;
    values_ = PropertyHolder::commonPropertiesOfObjects({elements_.begin(), elements_.end()});
    for (const auto &[view, whole] : rows_) {
        const Control &control = view->control();
        if (control.enabledBy)
            whole->setEnabled(values_.value(control.enabledBy, true).toBool());
        view->display(values_.value(control.property));
    }
}

void PropertiesController::updateToolTips()
{
    for (const Row &row : rows_)
        row.view->updateToolTips(CorvanePrefs::sharedPrefs().toolTipGUIElements);
}

void PropertiesController::aboutToSave()
{
    for (const Row &row : rows_)
        row.view->finishEditing();
}

void PropertiesController::beginCapture()
{
    for (const Row &row : rows_)
        row.view->beginCapture();
}
