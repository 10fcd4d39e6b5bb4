#pragma once

#include <QWidget>

/// A grid with round numbers along its left and lower edges. Subclasses draw on it.
class VXGraphView : public QWidget
{
public:
    /// The lines along one axis.
    struct Steps {
        double majorUnit;
        int minorDivisions;
        bool operator==(const Steps &) const = default;
    };
    /// Major lines stand about 100 points apart.
    static Steps stepsFor(double length, double maximum);

    VXGraphView();

    /// The values at the upper right corner.
    QSizeF maximumValues() const { return maximum_; }
    void setMaximumValues(const QSizeF &maximum);
    QRect gridRect() const;

    /// Between the widget's points and the grid's, whose y runs upwards from its lower left corner.
    QTransform gridTransform() const;

    QSize minimumSizeHint() const override { return {200, 110}; }

protected:
    void paintEvent(QPaintEvent *) override;
    /// In the grid's points.
    virtual void drawContent(QPainter &) {}

private:
    QFont labelFont() const;

    QSizeF maximum_{40, 1000};
};
