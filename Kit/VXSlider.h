#pragma once

#include <QMap>
#include <QSlider>

/// A horizontal slider that stands only on its tick marks, which need not be evenly apart and can have
/// captions.
class VXSlider : public QSlider
{
public:
    /// The captions, mostly empty, by the values of the marks.
    explicit VXSlider(QMap<int, QString> tickMarks);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

private:
    void initStyleOption(QStyleOptionSlider *option) const override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void snap(int action);
    int heightOfMarks() const;

    const QMap<int, QString> tickMarks_;
};
