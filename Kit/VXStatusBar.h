#pragma once

#include <QAbstractButton>

class QToolButton;

/// A coloured light and a short title, which is the button's text.
class VXStatusBarItem : public QAbstractButton
{
public:
    enum Status { None, Red, Yellow, Green, Blue };

    explicit VXStatusBarItem(qint64 tag);

    qint64 tag() const { return tag_; }
    Status status() const { return status_; }
    void setStatus(Status status);
    void setTitle(const QString &title);
    /// An item that has nothing to tell takes no room, neither in the bar nor in its menu.
    bool isPresent() const { return isPresent_; }
    void setPresent(bool isPresent);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void layOutBar();

    qint64 tag_;
    Status status_ = None;
    bool isPresent_ = true;
};

/// A strip of status items. Those that don't fit are in the menu of a button at its right end.
class VXStatusBar : public QWidget
{
public:
    explicit VXStatusBar(QWidget *parent = nullptr);

    /// The bar owns the item.
    void addStatusBarItem(VXStatusBarItem *item);
    /// Flexible spaces share the room that the items leave.
    void addFlexibleSpace() { addStatusBarItem(nullptr); }
    VXStatusBarItem *itemWithTag(qint64 tag) const;

    static QPixmap imageForStatusBarItemStatus(VXStatusBarItem::Status status, qreal scale);

    QSize sizeHint() const override;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    friend class VXStatusBarItem;
    void layoutCells();
    void fillOverflowMenu();

    std::vector<VXStatusBarItem *> items_; ///< null for a flexible space
    std::vector<VXStatusBarItem *> overflow_;
    QToolButton *overflowButton_;
};
