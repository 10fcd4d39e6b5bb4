#include "Kit/Layout.h"

#include "Basics/Localizers.h"
#include "Kit/Look.h"

#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QPainter>
#include <QScrollArea>

namespace Layout
{

namespace
{

/// The line that ends a bar.
class Hairline : public QWidget
{
public:
    Hairline() { setFixedHeight(1); }

private:
    void paintEvent(QPaintEvent *) override { QPainter(this).fillRect(rect(), Look::text(18)); }
};

QBoxLayout *arranged(QBoxLayout *layout, Items items, int spacing)
{
    layout->setContentsMargins({});
    layout->setSpacing(spacing);
    add(*layout, items);
    return layout;
}

} // namespace

int forFont(int width)
{
    constexpr int usualLength = 190;
    const int length = QFontMetrics(QApplication::font()).horizontalAdvance("abcdefghijklmnopqrstuvwxyz");
    return std::max(width, width * length / usualLength);
}

Item growing(Item item, int share)
{
    item.share = share;
    return item;
}

Item aligned(QWidget *widget, Qt::Alignment alignment)
{
    Item item(widget);
    item.alignment = alignment;
    return item;
}

QBoxLayout *row(Items items, int spacing) { return arranged(new QHBoxLayout, items, spacing); }

QBoxLayout *column(Items items, int spacing) { return arranged(new QVBoxLayout, items, spacing); }

void add(QBoxLayout &layout, Items items)
{
    for (const Item &item : items) {
        if (item.widget)
            layout.addWidget(item.widget, item.share, item.alignment);
        else if (item.layout)
            layout.addLayout(item.layout, item.share);
        else if (item.share)
            layout.addStretch(item.share);
        else if (item.space)
            layout.addSpacing(item.space);
    }
}

QLayout *form(std::initializer_list<Field> fields)
{
    auto *layout = new QFormLayout;
    layout->setContentsMargins({});
    layout->setSpacing(gap);
    layout->setLabelAlignment(Qt::AlignRight);
    for (const auto &[label, item] : fields) {
        const QString text = label.isEmpty() ? label : localized("%@:", label);
        if (item.layout) {
            layout->addRow(text, item.layout);
        } else if (item.widget) {
            layout->addRow(text, item.widget);
            if (item.widget->accessibleName().isEmpty())
                item.widget->setAccessibleName(label);
        }
    }
    return layout;
}

void fill(QWidget &widget, Item content, int margin)
{
    QLayout *layout = content.layout ? content.layout : column({content});
    layout->setContentsMargins(margin, margin, margin, margin);
    widget.setLayout(layout);
}

QWidget *widgetOf(QLayout *layout, int margin)
{
    auto *widget = new QWidget;
    fill(*widget, layout, margin);
    return widget;
}

QWidget *bar(Items items) { return widgetOf(column({widgetOf(row(items), gap), new Hairline}, 0)); }

QScrollArea *scrolling(QWidget *content)
{
    auto *area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(content);
    return area;
}

} // namespace Layout
