#pragma once

#include <QBoxLayout>

class QScrollArea;

/// Layouts with the look's distances, written so that they read like the window that they make:
///
///     fill(*this, column({heading(title), growing(list), row({stretch, cancel, ok})}), edge);
namespace Layout
{

inline constexpr int gap = 6;      ///< between controls and rows, and around a bar
inline constexpr int edge = 12;    ///< around a form
inline constexpr int section = 18; ///< between its sections
inline constexpr int rowHeight = 26;
inline constexpr int inspectorWidth = 272;

/// A width that was chosen for the usual font, as the user's needs it.
int forFont(int width);

/// Empty room that takes what is left.
inline constexpr struct Stretch {
} stretch;
/// Empty room of a fixed size.
struct Space {
    int size;
};

struct Item {
    Item(QWidget *itsWidget) : widget(itsWidget) {} ///< null is left out
    Item(QLayout *itsLayout) : layout(itsLayout) {}
    Item(Stretch) : share(1) {}
    Item(Space itsSpace) : space(itsSpace.size) {}

    QWidget *widget = nullptr;
    QLayout *layout = nullptr;
    int space = 0;
    int share = 0; ///< of the room that is left
    Qt::Alignment alignment;
};
using Items = std::initializer_list<Item>;

Item growing(Item item, int share = 1);
Item aligned(QWidget *widget, Qt::Alignment alignment);

QBoxLayout *row(Items items = {}, int spacing = gap);
QBoxLayout *column(Items items = {}, int spacing = gap);
void add(QBoxLayout &layout, Items items);

struct Field {
    QString label; ///< without its colon; empty where the field goes on from the one above
    Item item;
};
/// Fields with their labels in one column. A widget without an accessible name gets its label.
QLayout *form(std::initializer_list<Field> fields);

/// Makes the layout, or the one widget, all that is in the other.
void fill(QWidget &widget, Item content, int margin = 0);
QWidget *widgetOf(QLayout *layout, int margin = 0);
/// A row of controls that ends in a hairline.
QWidget *bar(Items items);
/// Scrolls when there is too little room for the content, and has no frame.
QScrollArea *scrolling(QWidget *content);

} // namespace Layout
