#pragma once

#include <QDockWidget>
#include <QPointer>
#include <QVariant>

#include <functional>
#include <vector>

class DockList;
class QMainWindow;
class QScreen;
class QToolButton;

/// Gives the window the look and the places that docks need.
void prepareForDocks(QMainWindow &window);
/// Whether inspector and palette stand side by side at first.
bool hasRoomForColumns(const QScreen &screen);

/// A part of the main window that the user can close, move to the other side, make a tab or pull off. Closing
/// only hides it, so that it comes back to its place.
class Dock : public QDockWidget
{
public:
    /// The title stands above it. Its window title, which a tab shows, tells what is in it.
    Dock(const QString &title, QWidget *mainWindow);

    /// The one that the widget is in, or null.
    static Dock *around(const QWidget *widget);

    /// What it shows, as a property list. The main window keeps its place.
    virtual QVariantMap stateToRestore() const { return {}; }
    virtual void restoreWindowState(const QVariantMap & /*state*/) {}
    /// Shows the panel or the palette with that tag, which is 1 or more.
    virtual void showContent(int /*tag*/) {}
    /// Shows it, also where another tab covers it. The focus stays where it is.
    void reveal();
    /// Gives the focus back to where the user was before: from an inspector, beside the docks.
    void leave();
    void setVisible(bool isVisible) override;

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    /// Whether it hides while another application is in front, once it was pulled off.
    virtual bool hidesOnDeactivate() const { return true; }
    /// The open docks of its kind, itself among them. The one that was used last comes first.
    std::vector<Dock *> docksOfItsKind();

private:
    friend class DockList;
    void togglePlace();
    void followPlace(bool isPulledOff);
    void followSight(bool isInSight);
    void restoreFocus(QWidget *focus);
    void uncoverOutline();
    /// Of the docks at the sides.
    QMap<QDockWidget *, int> widths() const;
    void keepWidths(const QMap<QDockWidget *, int> &widths);

    const DockList *list_ = nullptr;
    QToolButton *placeButton_;
    QPointer<QWidget> focusAtPress_; ///< of the title, which may begin a drag
    QMap<QDockWidget *, int> widthsAtPress_;
    bool isDoubleClicked_ = false; ///< its title, and the button is still down
    int widthInColumn_ = 0;        ///< when it was closed or pulled off
};

/// A dock from which things are dragged. Nobody works there: commands and keys are for where the user was
/// before.
class PaletteDock : public Dock
{
public:
    using Dock::Dock;

private:
    void keyPressEvent(QKeyEvent *event) override;
};

/// The docks of one kind, such as the inspectors. The one that was used last comes first, closed ones last.
class DockList : public QObject
{
public:
    using Factory = std::function<Dock *()>;
    /// Makes those that `store` found under the key of the user's defaults, and at least one.
    DockList(const QString &defaultsKey, Factory make);
    ~DockList() override;

    const std::vector<Dock *> &docks() const { return docks_; }
    /// Where the first one stands. The others share its place.
    void place(const std::function<void(Dock &first)> &place);
    /// With tag 0 opens one more. Another tag is shown in the first one, which is opened if need be.
    void showContent(int tag);
    /// To be called before the main window stores their places, which it does by their names.
    void store() const;

private:
    Dock *add();
    bool eventFilter(QObject *watched, QEvent *event) override;
    void noteUse(const QDockWidget *dock);

    QString defaultsKey_;
    Factory make_;
    std::vector<Dock *> docks_;
};
