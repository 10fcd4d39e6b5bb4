#pragma once

#include "Platform/Notifications.h"

#include <QObject>
#include <QPoint>

#include <functional>

class QWidget;

/// How a window behaves that stands above the one that people work in: it comes without taking the keyboard
/// or covering an alert and, if the user wants so, hides while another application is in front. It belongs to
/// the window.
class UtilityWindow : public QObject
{
public:
    explicit UtilityWindow(
        QWidget &window, std::function<bool()> mayHide = [] { return true; });

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    bool isAway_ = false;
    Platform::Observations activity_;
};
