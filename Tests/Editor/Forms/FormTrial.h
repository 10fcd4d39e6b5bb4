#pragma once

#include "Editor/Forms/PropertiesController.h"

#include <QStringList>

class QComboBox;

/// Uses every control of a form as a user would, whatever its table holds. Hand-written views are left to
/// tests of their own.
struct FormTrial {
    PropertiesController &form;
    /// Properties that are worked out from others, and so may change with them.
    QStringList derived = {};

    /// Each control changes its own setting in all the objects and nothing else, and one undo takes it back.
    void everyControlChangesItsSetting() const;
    /// The objects take every choice that the table offers, and the form shows it.
    void everyChoiceIsStoredAndShown() const;

    /// Over what the field holds. Each key is a turn of its own.
    static void type(QWidget &field, const QString &text);
    static void choose(QComboBox &popUp, int index);

private:
    bool bringIntoReach(const ControlView &view) const;
    void operate(const ControlView &view) const;
};

/// By how many pixels the form is wider than its room, on the tab that shows.
int excessWidth(const QWidget &form, int room);

/// Where WINDOW_SHEETS names a folder, leaves the pictures there side by side, as <name>.png. With
/// WINDOW_SHEETS_DARK set, `takeSheetPalette` makes the windows dark.
void saveSheet(const QString &name, const QList<QPixmap> &pictures);
void takeSheetPalette();
