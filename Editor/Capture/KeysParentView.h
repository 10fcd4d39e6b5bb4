#pragma once

#include "Platform/Notifications.h"
#include "Programming/Output/SingleKeyEvent.h"

#include <QListWidget>

inline const QString EventNumberArrayPboardType = "com.halvex.uti.Gantrix.EventNumberArray";

/// Key presses and releases as a column of key caps, the first at the top. The user selects them, deletes
/// them, and drags them to another place in this view or into another one.
class KeysParentView : public QListWidget
{
public:
    /// A single key pair is only shown: it is its panel that takes drops.
    enum Mode { Sequence, SingleKeypair };
    explicit KeysParentView(Mode mode);

    /// Called after each change but those of `displayKeyEventNumbers`.
    std::function<void()> keysDidChange = [] {};

    QVariantList keyEventNumbers() const;
    /// The same numbers as before leave selection and scrolling alone.
    void displayKeyEventNumbers(const QVariantList &numbers);
    /// Shown while there are no keys.
    void setPlaceholderString(const QString &text);

    /// The keys can't be selected, dragged or dropped meanwhile.
    void setRecording(bool isRecording);
    void record(SingleKeyEvent event);
    void deleteSelection();
    /// With a view that they come from, its selected keys go.
    void insertKeys(const std::vector<SingleKeyEvent> &events, int index, KeysParentView *movedFrom);

    /// The caps of the first few events, one below the other.
    static QPixmap dragImage(const QVariantList &numbers, qreal scale);
    static std::vector<SingleKeyEvent> draggedKeys(const QMimeData &data);

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void startDrag(Qt::DropActions) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    QListWidgetItem *insertKey(int index, SingleKeyEvent event);
    void refreshEvents();
    /// Nothing on the keys that are being dragged.
    std::optional<int> insertionIndexFor(const QDropEvent &event) const;

    QString placeholderString_;
    bool isRecording_ = false;
    std::optional<int> dragInsertionIndex_;
    Platform::Observations observations_;
};
