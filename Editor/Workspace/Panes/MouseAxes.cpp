#include "Editor/Workspace/Panes/MouseAxes.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/CorvaneUndoManager.h"
#include "Editor/Forms/PropertiesController.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Workspace/Panes/CurveEditor.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/VXGraphView.h"
#include "Kit/VXSlider.h"
#include "Kit/Widgets.h"
#include "Programming/Configurations/USBMousePage.h"

#include <QApplication>
#include <QMenu>
#include <QMessageBox>
#include <QPainter>

#include <cmath>

using namespace Forms;
using namespace Platform;
using Curve = MouseAccelerationCurve;

namespace
{

constexpr auto curveProperty = "Acceleration Curve";

/// Two axes of the mouse, with the usages of what they move when nothing is changed.
struct AxisPair {
    const char *horizontal, *vertical;
    int horizontalUsage, verticalUsage;
};
constexpr AxisPair pointer{"XAxisUsage", "YAxisUsage", 0x30, 0x31};
constexpr AxisPair scrolling{"ZAxisUsage", "ScrollUsage", 0x32, 0x38};

bool hasOwnCurve(const Values &values) { return values["Custom"].toBool(); }
bool canEditCurve(const Values &values)
{
    return hasOwnCurve(values) && (values[pointer.horizontal].toInt() || values[pointer.vertical].toInt());
}

/// The system leaves the distances of a virtual mouse as they are, which is what the slowest curve does.
Curve curveInUse(const PropertiesController &form)
{
    return hasOwnCurve(form.values()) ? as<USBMousePage>(form.elements().front())->accelerationCurve()
                                      : Curve::withStandardScaleIndex(0);
}

/// A button that says how a pair of axes stands, with a menu of what can be done to them.
class AxesView : public ControlView
{
public:
    AxesView(PropertiesController &controller, const Control &control, AxisPair pair)
        : ControlView(controller, control),
          pair_(pair),
          normal_(pair.horizontalUsage, pair.verticalUsage),
          isConfirmed_(pair.horizontalUsage != pointer.horizontalUsage || usages() != normal_)
    {
        addMain(button_);
        button_->setMenu(new QMenu(button_));
        connect(button_->menu(), &QMenu::aboutToShow, this, &AxesView::fillMenu);
    }

    void display(const QVariant &) override
    {
        button_->setText(usages() == normal_    ? localized("Normal")
                         : usages() == Usages() ? localized("Disabled")
                                                : localized("Custom Settings"));
    }

private:
    using Usages = std::pair<int, int>;

    Usages usages() const
    {
        return {controller_.values()[pair_.horizontal].toInt(), controller_.values()[pair_.vertical].toInt()};
    }

    void fillMenu()
    {
        QMenu &menu = *button_->menu();
        menu.clear();
        const auto add = [&](KnownText title, bool isOn, Usages result) {
            QAction *item =
                menu.addAction(Widgets::menuText(localized(title)), this, [=, this] { choose(result); });
            item->setCheckable(true);
            item->setChecked(isOn);
            return item;
        };
        const auto [a, b] = usages();
        const bool isSwapped = std::abs(b) == normal_.first || std::abs(a) == normal_.second;

        add("Normal", usages() == normal_, normal_);
        for (const bool isHorizontal : {true, false}) {
            menu.addSeparator();
            menu.addAction(isHorizontal ? localized("Horizontal") : localized("Vertical"))->setEnabled(false);
            const int own = isHorizontal ? normal_.first : normal_.second;
            const auto with = [&](int usage) {
                return isHorizontal != isSwapped ? Usages(usage, usages().second)
                                                 : Usages(usages().first, usage);
            };
            add("Normal", a == own || b == own, with(own));
            add("Reversed", a == -own || b == -own, with(-own));
            add("Off", std::abs(a) != own && std::abs(b) != own, with(0));
        }
        menu.addSeparator();
        add("Swap Axes", isSwapped, {b, a})->setEnabled(a || b);
        add("Disable", !a && !b, {});
    }

    void choose(Usages chosen)
    {
        if (chosen == usages())
            return;
        if (!isConfirmed_)
            return askBefore(chosen);
        controller_.write([&](const Values &) {
            return Values{{pair_.horizontal, chosen.first}, {pair_.vertical, chosen.second}};
        });
    }

    void askBefore(Usages chosen)
    {
        QMessageBox *alert =
            makeAlert(localized("Are you sure you want to customize a pointing axis for this mouse?"),
                      localized("Changing a pointing axis on a mouse can make it difficult to control the "
                                "cursor.  This can be a problem if there are no other pointing devices "
                                "attached to the computer.\n\nUse Ctrl+Z to undo this change.\n"),
                      window());
        alert->setDefaultButton(alert->addButton(localized("Cancel"), QMessageBox::RejectRole));
        connect(alert->addButton(localized("Customize Pointer Axis"), QMessageBox::AcceptRole),
                &QPushButton::clicked, this, [=, this] {
                    isConfirmed_ = true;
                    choose(chosen);
                });
        alert->open();
    }

    const AxisPair pair_;
    const Usages normal_;
    bool isConfirmed_;
    QPushButton *button_ = Widgets::button({});
};

/// Its values are the types of curves. The custom one is only shown: it is made on the graph.
class StandardCurveView : public ControlView
{
public:
    StandardCurveView(PropertiesController &controller, const Control &control)
        : ControlView(controller, control)
    {
        QMap<int, QString> marks{{Curve::Custom, localized("Custom")}};
        for (int index = 0; index < Curve::standardCount; ++index)
            marks[Curve::FirstStandard + index] = index == 0 ? localized("Slow") : QString();
        marks.last() = localized("Fast");
        addMain(slider_ = new VXSlider(marks));
        connect(slider_, &QSlider::valueChanged, this, [this](int type) {
            if (type < Curve::FirstStandard)
                return display({});
            const QVariant curve =
                Curve::withStandardScaleIndex(type - Curve::FirstStandard).dictRepresentation();
            controller_.write([&](const Values &) { return Values{{curveProperty, curve}}; }, &controller_);
        });
        connect(slider_, &QSlider::sliderPressed, this, &UndoStep::begin);
        connect(
            slider_, &QSlider::sliderReleased, this, [this] { display({}); }, Qt::QueuedConnection);
    }

    void display(const QVariant &) override
    {
        const QSignalBlocker quiet(slider_);
        if (!slider_->isSliderDown())
            slider_->setValue(curveInUse(controller_).type());
    }

private:
    VXSlider *slider_;
};

/// Black with a white rim, to be seen on any ground. It points with its middle.
QCursor cursorNamed(const char *name, qreal scale)
{
    constexpr int size = 20;
    QPixmap picture = Look::tintedIcon(name, Qt::transparent, size, scale);
    QPainter painter(&picture);
    for (const int x : {-1, 0, 1})
        for (const int y : {-1, 0, 1})
            painter.drawPixmap(x, y, Look::tintedIcon(name, Qt::white, size, scale));
    painter.drawPixmap(0, 0, Look::tintedIcon(name, Qt::black, size, scale));
    painter.end();
    return QCursor(picture);
}

class MouseAccelerationView : public VXGraphView
{
public:
    MouseAccelerationView() { setMouseTracking(true); }

    /// A point that is being dragged stays in the user's hand.
    void display(const Curve &curve, bool isOwn, bool isEditable)
    {
        if (!editor_.isDragging())
            editor_.curve = curve;
        isOwn_ = isOwn;
        isEditable_ = isEditable;
        update();
    }

    std::function<void(const Curve &)> changed;
    static inline bool showsAll = false;

private:
    /// Tells the editor of the grid as it is now.
    QPointF placeInGrid(const QPointF &place)
    {
        editor_.bounds = {{}, QSizeF(gridRect().size())};
        editor_.shownLimits = {{}, maximumValues()};
        return gridTransform().inverted().map(place);
    }

    void mousePressEvent(QMouseEvent *event) override
    {
        if (isEditable_ && event->button() == Qt::LeftButton)
            editor_.press(placeInGrid(event->position()), event->modifiers());
        update();
    }

    void mouseMoveEvent(QMouseEvent *event) override
    {
        if (!editor_.isDragging())
            return updateCursor(event->position(), event->modifiers());
        editor_.drag(placeInGrid(event->position()));
        update();
    }

    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (event->button() == Qt::LeftButton && editor_.release())
            changed(Curve(editor_.curve));
    }

    // The cursor follows the modifier keys, wherever the keyboard is.
    void enterEvent(QEnterEvent *) override { qApp->installEventFilter(this); }
    void leaveEvent(QEvent *) override { qApp->removeEventFilter(this); }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if ((event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) &&
            !editor_.isDragging())
            updateCursor(mapFromGlobal(QCursor::pos()), QApplication::queryKeyboardModifiers());
        return false;
    }

    void updateCursor(const QPointF &place, Qt::KeyboardModifiers modifiers)
    {
        static constexpr const char *byMode[] = {nullptr, "Cursor/4D", "Cursor/Crosshair",
                                                 "Cursor/2DVertical", "Cursor/2DHorizontal"};
        const auto mode =
            isEditable_ ? editor_.hitTest(placeInGrid(place), modifiers).mode : CurveEditor::None;
        if (std::exchange(cursorMode_, mode) != mode)
            setCursor(byMode[mode] ? cursorNamed(byMode[mode], devicePixelRatio()) : Qt::ArrowCursor);
    }

    void drawContent(QPainter &painter) override
    {
        const QRectF bounds({}, QSizeF(gridRect().size()));
        const auto draw = [&](const Curve &curve, const char *color, double width) {
            const QList<QPointF> points = curve.scaledPointsInRect(bounds, {{}, maximumValues()});
            QPolygonF line = QList<QPointF>{{}} + points;
            const QPointF end = line.last(), along = end - points.value(points.size() - 2);
            if (along.x() > 0 && end.x() < bounds.right())
                line << end + along * ((bounds.right() - end.x()) / along.x());
            painter.setPen(QPen(Look::color(color), width));
            painter.drawPolyline(line);
            return points;
        };
        painter.setClipRect(bounds);
        for (int index = 0; showsAll && index < Curve::standardCount; ++index)
            draw(Curve::withStandardScaleIndex(index), "AccelerationGrid/ReferenceCurveColor", 1);
        const QList<QPointF> points = draw(
            editor_.curve,
            isOwn_ ? "AccelerationGrid/PrimaryCurveColor" : "AccelerationGrid/PrimaryCurveAlternateColor", 2);
        painter.setClipRect(bounds.adjusted(-3, -3, 3, 3));
        for (const QPointF &point : isEditable_ ? points : QList<QPointF>())
            painter.fillRect(QRectF(point - QPointF(3, 3), QSizeF(6, 6)), palette().highlight());
    }

    CurveEditor editor_;
    CurveEditor::Mode cursorMode_ = CurveEditor::None;
    bool isOwn_ = false;
    bool isEditable_ = false;
};

/// The graph, with what says how it is shown. That is the same for all mice.
class AccelerationView : public ControlView
{
public:
    AccelerationView(PropertiesController &controller, const Control &control)
        : ControlView(controller, control)
    {
        graph_->setAccessibleName(localized("Acceleration Curve"));
        graph_->setToolTip(localized("The mouse acceleration curve currently used by the device"));
        graph_->changed = [this](const Curve &curve) { write(curve.dictRepresentation()); };
        auto *showAll = Widgets::button<QCheckBox>(localized("Show All"), {},
                                                   localized("Show/hide the standard acceleration curves"));
        showAll->setChecked(MouseAccelerationView::showsAll);
        connect(showAll, &QCheckBox::toggled, this, [this](bool isOn) {
            MouseAccelerationView::showsAll = isOn;
            graph_->update();
        });
        using namespace Layout;
        QBoxLayout *options = row({showAll});
        for (Zoom &zoom : zooms_) {
            prepare(zoom);
            add(*options,
                {Space{edge}, new QLabel(localized("%@:", localized(zoom.name))), growing(zoom.slider)});
        }
        layout_->addLayout(column({growing(graph_), options, hint_}));
        showZoom();
    }

    void display(const QVariant &) override
    {
        graph_->display(curveInUse(controller_), hasOwnCurve(controller_.values()),
                        canEditCurve(controller_.values()));
        hint_->setEnabled(canEditCurve(controller_.values()));
    }

private:
    /// At its left end a slider shows the whole axis, at its right end up to 1.
    struct Zoom {
        KnownText name;
        double &stored;
        double whole;
        QSlider *slider = new Widgets::WithoutWheel<QSlider>;

        static constexpr int length = 1000;
        double scale() const { return stored > 0 ? std::clamp(stored, 1.0, whole) : whole; }
    };

    void prepare(Zoom &zoom)
    {
        QSlider &slider = *zoom.slider;
        slider.setOrientation(Qt::Horizontal);
        slider.setFocusPolicy(Qt::TabFocus);
        slider.setAccessibleName(localized(zoom.name));
        slider.setToolTip(
            localized("Zoom in to more accurately edit the lower portion of the acceleration curve"));
        slider.setMaximum(Zoom::length);
        slider.setSingleStep(Zoom::length / 50);
        slider.setPageStep(Zoom::length / 10);
        slider.setValue(qRound(Zoom::length * (1 - std::log(zoom.scale()) / std::log(zoom.whole))));
        connect(&slider, &QSlider::valueChanged, this, [this, &zoom](int position) {
            zoom.stored = std::pow(zoom.whole, 1 - double(position) / Zoom::length);
            CorvanePrefs::sharedPrefs().needsToWrite = true;
            if (QApplication::keyboardModifiers() & Qt::ControlModifier)
                for (const Zoom &each : zooms_)
                    each.slider->setValue(position);
            showZoom();
        });
    }

    void showZoom() { graph_->setMaximumValues({zooms_[0].scale(), zooms_[1].scale()}); }

    MouseAccelerationView *graph_ = new MouseAccelerationView;
    QLabel *hint_ =
        Widgets::label(localized("Click the curve to add a point; drag one away to remove it. With "
                                 "Ctrl or Alt, a point scales the whole curve."));
    Zoom zooms_[2] = {
        {"Horizontal Zoom", CorvanePrefs::sharedPrefs().usbMouseAccelerationMaxHScale, Curve::limits.width()},
        {"Vertical Zoom", CorvanePrefs::sharedPrefs().usbMouseAccelerationMaxVScale, Curve::limits.height()}};
};

} // namespace

Controls mouseAxesControls()
{
    return {
        {"Pointer", nullptr, custom<AxesView>(pointer), "Enable/disable the cursor axes."},
        {.label = "Scrolling",
         .property = nullptr,
         .kind = custom<AxesView>(scrolling),
         .toolTip = "Enable/disable the scrolling axes",
         .joinsRow = true},
        {"Acceleration", "Custom", PopUp{{{false, "System"}, {true, "Custom"}}},
         "Use the current system acceleration curve or a custom curve"},
        {"Curve", curveProperty, custom<StandardCurveView>(),
         "Select one of the standard acceleration curves, or a custom curve", canEditCurve},
        {{}, curveProperty, custom<AccelerationView>()},
    };
}
