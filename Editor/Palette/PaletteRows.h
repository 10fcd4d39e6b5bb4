#pragma once

#include "Devices/Controls/ActivitySourceValue.h"
#include "Editor/Palette/PaletteItem.h"
#include "Editor/Pictures/ValueIcons.h"

#include <QListWidgetItem>

/// A row of a `PaletteList`. Its text is for people who can't see what it draws.
class PaletteRow : public QListWidgetItem
{
public:
    PaletteRow(const QString &text, int rowHeight);

    /// On the ground that the list has painted. The row's corner is the painter's origin.
    virtual void draw(QPainter &painter, const QRect &bounds) = 0;
    /// Names or colours have changed.
    virtual void refresh() {}

protected:
    qreal scale() const { return listWidget()->devicePixelRatioF(); }
    QRect frame() const { return listWidget()->visualItemRect(this); }
    void redraw() const { listWidget()->viewport()->update(frame()); }
};

/// The header of a section.
class PaletteDivider : public PaletteRow
{
public:
    static constexpr int height = 17;
    explicit PaletteDivider(const QString &title);
    void draw(QPainter &painter, const QRect &bounds) override;
};

/// A row that lights up when a live value changes, and then fades. One timer steps all of them, and rests
/// while none fades.
class FadingActivityView : public PaletteRow, private ActivitySourceValueDelegate
{
public:
    using PaletteRow::PaletteRow;
    ~FadingActivityView() override;

    int hiliteStep() const { return light_.hiliteStep; }

protected:
    /// With null it follows nothing.
    void follow(std::shared_ptr<ActivitySourceValue> value);
    bool isFollowing() const { return value_ != nullptr; }
    ActivitySourceValue *value() const { return value_.get(); }
    void lightUp();
    virtual void didLightUp() {}

    OutputValueIcon light_;

private:
    void activitySourceValueDidChange(ActivitySourceValue &, qint64, qint64) override { lightUp(); }
    static void advanceFades();

    std::shared_ptr<ActivitySourceValue> value_;
};

/// What can be dragged: its title above its picture.
class PaletteItemView : public FadingActivityView
{
public:
    static constexpr int height = 64;
    explicit PaletteItemView(PaletteItem item);

    const PaletteItem &item() const { return item_; }
    /// Where in the picture a drag holds it that began at this point of the row.
    QPoint gripAt(const QPoint &point);
    const QPixmap &picture();

    void draw(QPainter &painter, const QRect &bounds) override;
    void refresh() override;

private:
    QRect imageFrame();
    virtual void drawValueIcon(QPainter &painter, const QRect &place);
    std::optional<bool> activitySourceValueShouldChange(ActivitySourceValue &, qint64 from,
                                                        qint64 to) override;
    void didLightUp() override;

    const PaletteItem item_;
    QPixmap picture_;
};

/// A device, which glows while it is used.
class PaletteSourceView : public FadingActivityView
{
public:
    static constexpr int height = 52;
    explicit PaletteSourceView(std::shared_ptr<HIDActivitySource> source);

    const std::shared_ptr<HIDActivitySource> &source() const { return source_; }
    void draw(QPainter &painter, const QRect &bounds) override;
    void refresh() override;

private:
    const std::shared_ptr<HIDActivitySource> source_;
};

/// One line in fixed pixels, shortened where it is too long.
void drawPaletteLine(QPainter &painter, const QRect &rect, const QString &text, const QFont &font,
                     const QColor &color, Qt::Alignment alignment = Qt::AlignLeft);
QFont paletteTitleFont();
/// 14 wide and high.
void drawPaletteWarningIcon(QPainter &painter, const QPoint &corner, qreal scale);
