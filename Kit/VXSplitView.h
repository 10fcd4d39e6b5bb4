#pragma once

#include <QSplitter>

/// A splitter whose dividers keep their places. The limits of a divider are the least sizes of its panes, and
/// their stretch factors say which of them take a change of size. A thin divider is a hairline, a thick one
/// has a grip.
class VXSplitView : public QSplitter
{
public:
    VXSplitView(Qt::Orientation orientation, int dividerThickness, QWidget *parent = nullptr);

    /// Takes the places that the user's defaults hold under the name, and keeps them there whenever the user
    /// has dragged a divider. To be called when all panes are in.
    void setAutosaveName(const QString &name);

    /// From the left or the top. Those that are set before the view is shown wait until then. One number more
    /// than there are dividers is the length of the view that they are for. If it has another one by now, the
    /// panes share the difference as in any change of size.
    QList<int> dividerPositions() const;
    void setDividerPositions(const QList<int> &positions);

    /// The places as a text, for a window's own saved state, and the length of the view: "120 340 612".
    /// Dividers that a text has no number for share the room that is left.
    QString stateAsString() const;
    void setStateWithString(const QString &state);

protected:
    QSplitterHandle *createHandle() override;
    void showEvent(QShowEvent *event) override;

private:
    class Divider;
    void autosaveDividerPositions() const;
    QList<int> endsOfPanes() const;

    QString defaultsKey_;
    QList<int> waitingPositions_;
};
