#pragma once

#include "Editor/Forms/PropertiesController.h"

#include <QDialog>

/// The preferences window. It opens on what is stored, and stores nothing until OK.
class PreferencesController : public QDialog
{
public:
    explicit PreferencesController(QWidget *mainWindow);

    PropertiesController &form() const { return *form_; }
    void accept() override;

private:
    void showEvent(QShowEvent *event) override;
    void doRestoreDefaults();
    void appearanceDidChange();

    const std::shared_ptr<Draft> draft_;
    PropertiesController *form_;
    bool wasDark_;
    Platform::Observations observations_;
};
