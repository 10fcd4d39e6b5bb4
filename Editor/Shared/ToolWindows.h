#pragma once

#include "Platform/Notifications.h"

#include <QVariant>
#include <QWidget>

#include <functional>
#include <optional>

class ToolWindowList;

/// A window that floats above the main window, whose menus and shortcuts go on working while it is active.
/// Closing it deletes it. If the user wants so, it hides while another application is active.
class ToolWindow : public QWidget
{
public:
    explicit ToolWindow(QWidget *mainWindow);
    ~ToolWindow() override;

    /// What it takes to open the same window again, as a property list. Subclasses add to its frame.
    virtual QVariantMap stateToRestore() const;
    virtual void restoreWindowState(const QVariantMap &state);
    /// Takes over what earlier versions, which had one window of each kind, kept of theirs.
    virtual void acquireLegacyWindowState() {}
    /// Shows the panel or the palette with that tag, which is 1 or more.
    virtual void showContent(int /*tag*/) {}
    /// Brings it above the other tool windows. The keyboard stays where it is, though some window managers
    /// give it to each window that is raised.
    void uncover();

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    /// Whether it hides while another application is active.
    virtual bool hidesOnDeactivate() const;
    /// Takes its place beside the main window, by a function of `FirstPlaces`.
    void takeFirstPlace(QRect (*place)(const QRect &room, const QRect &mainFrame));
    void restoreFrameNamed(const QString &name);
    /// The open windows of its kind, itself among them. The one that was active last comes first.
    std::vector<ToolWindow *> windowsOfItsKind();

private:
    friend class ToolWindowList;
    void didComeToFront();
    void goAway();
    void comeBack();

    const ToolWindowList *list_ = nullptr;
    std::optional<QPoint> placeWhileHidden_;
    bool hasPainted_ = false;  ///< since it was shown, which takes a moment
    bool wasRolledUp_ = false; ///< while another application was in front, or none
    Platform::Observations activity_;
};

/// A window from which things are dragged. Nobody works there: keys go on to where the user did before.
class PaletteWindow : public ToolWindow
{
public:
    explicit PaletteWindow(QWidget *mainWindow);

private:
    void keyPressEvent(QKeyEvent *event) override;
};

/// The open windows of one kind, such as the inspectors. The one that was active last comes first.
class ToolWindowList : public QObject
{
public:
    using Factory = std::function<ToolWindow *()>;
    /// Opens the windows that `store` found under the key of the user's defaults; one where it never ran.
    ToolWindowList(const QString &defaultsKey, Factory make);
    ~ToolWindowList() override;

    const std::vector<ToolWindow *> &windows() const { return windows_; }
    /// With tag 0 opens one more window. Another tag is shown in the first one, which is opened if need be.
    void showContent(int tag);
    void store() const;

private:
    ToolWindow *add(size_t index);
    bool eventFilter(QObject *watched, QEvent *event) override;

    QString defaultsKey_;
    Factory make_;
    std::vector<ToolWindow *> windows_;
};
