#include "Kit/VXSplitView.h"

#include "Kit/Look.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/Values.h"

#include <QPainter>

using namespace Platform;

class VXSplitView::Divider : public QSplitterHandle
{
public:
    explicit Divider(VXSplitView &view) : QSplitterHandle(view.orientation(), &view), view_(view) {}

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const int thickness = view_.handleWidth();
        if (thickness <= 4) {
            painter.fillRect(contentsRect(), Look::text(18));
            return;
        }
        const qreal radius = std::min(thickness - 2, 8) / 2.0;
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(Look::color("VXSplitView/OuterTop"));
        painter.drawEllipse(QRectF(rect()).center(), radius, radius);
    }

    void mouseReleaseEvent(QMouseEvent *event) override
    {
        QSplitterHandle::mouseReleaseEvent(event);
        view_.autosaveDividerPositions();
    }

    VXSplitView &view_;
};

VXSplitView::VXSplitView(Qt::Orientation orientation, int dividerThickness, QWidget *parent)
    : QSplitter(orientation, parent)
{
    setHandleWidth(dividerThickness);
    setChildrenCollapsible(false);
}

QSplitterHandle *VXSplitView::createHandle() { return new Divider(*this); }

void VXSplitView::setAutosaveName(const QString &name)
{
    defaultsKey_ = name.isEmpty() ? name : "VXSplitView Divider Positions " + name;
    QList<int> positions;
    for (const QVariant &stored : UserDefaults::value(defaultsKey_).toList())
        if (const auto position = intValue(stored))
            positions << *position;
    if (positions.size() == count() - 1)
        setDividerPositions(positions);
}

void VXSplitView::autosaveDividerPositions() const
{
    if (defaultsKey_.isEmpty())
        return;
    QVariantList positions;
    for (const int position : dividerPositions())
        positions << double(position);
    UserDefaults::setValue(defaultsKey_, positions);
}

/// The last one's is the length of the view.
QList<int> VXSplitView::endsOfPanes() const
{
    if (!waitingPositions_.isEmpty())
        return waitingPositions_;
    QList<int> ends;
    for (int start = 0; const int length : sizes()) {
        ends << start + length;
        start = ends.last() + handleWidth();
    }
    return ends;
}

QList<int> VXSplitView::dividerPositions() const { return endsOfPanes().mid(0, count() - 1); }

void VXSplitView::setDividerPositions(const QList<int> &positions)
{
    waitingPositions_ = isVisible() ? QList<int>() : positions;
    if (!isVisible())
        return;
    const int length = orientation() == Qt::Horizontal ? width() : height();
    const int end = positions.size() == count() ? std::clamp(positions.last(), 0, QWIDGETSIZE_MAX) : length;
    QList<int> lengths;
    for (int i = 0, start = 0; i < count(); ++i) {
        const int panesLeft = count() - i, room = std::max(end - start - (panesLeft - 1) * handleWidth(), 0);
        const bool isGiven = i < positions.size() && panesLeft > 1;
        lengths << (isGiven ? std::clamp(positions[i], start, start + room) - start : room / panesLeft);
        start += lengths.last() + handleWidth();
    }
    setSizes(lengths);
}

void VXSplitView::showEvent(QShowEvent *event)
{
    QSplitter::showEvent(event);
    if (!waitingPositions_.isEmpty())
        setDividerPositions(QList(waitingPositions_));
}

QString VXSplitView::stateAsString() const
{
    QStringList numbers;
    for (const int end : endsOfPanes())
        numbers << QString::number(end);
    return numbers.join(' ');
}

void VXSplitView::setStateWithString(const QString &state)
{
    QList<int> positions;
    for (const QString &word : state.split(' ', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        const int position = word.toInt(&isNumber);
        if (!isNumber)
            break;
        positions << position;
    }
    setDividerPositions(positions);
}
