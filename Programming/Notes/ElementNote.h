#pragma once

#include "Basics/Color.h"
#include "Basics/PropertyHolder.h"
#include "Programming/Notes/AttributedText.h"

#include <QPointF>

class ActionElement;

extern const Platform::NotificationName ElementNoteChanged;

/// What the user wrote about a block. The editor lays it out and draws it beside the block.
///
/// It is edited with `doChange`: "AttributedText" (an `AttributedText`), "Visible", "DrawLeader",
/// "UseCustomBackgroundColor", "BackgroundColor" (a colour's `vxw_archivedData`, empty for none) and
/// "Offset".
class ElementNote : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    explicit ElementNote(std::weak_ptr<ActionElement> element = {}) : element_(std::move(element)) {}

    /// The style that the user chose for new notes.
    static TextStyle attributesForNewNote();
    /// Only what differs is stored. Lines under or through the letters are no part of it.
    static void setAttributesForNewNote(const TextStyle &style);
    /// The opacity of backgrounds that take their colour from the block.
    static double defaultBackgroundAlpha();

    std::shared_ptr<ActionElement> element() const { return element_.lock(); }
    const AttributedText &attributedText() const { return text_; }
    /// No two texts of any notes have the same, so layouts can be kept under it.
    quint64 textVersion() const { return textVersion_; }
    bool isEmpty() const { return text_.isEmpty(); }
    bool isShown() const { return visible_ && !isEmpty(); }
    bool drawLeader() const { return drawLeader_; }
    /// The user's colour, while it is to be used.
    std::optional<Color> customBackgroundColor() const;

    /// The middle of the box's left edge, where it is at home and where it is now.
    QPointF originInWorkspace() const;
    QPointF locationInWorkspace() const { return originInWorkspace() + offset_; }
    void moveToLocationInWorkspace(const QPointF &location);
    void doMoveToLocationInWorkspace(const QPointF &location);

    void doApplyDefaultTextStyle();

protected:
    void settingChanged(const Setting &setting) override;

private:
    static const Setting settings[];
    QVariant textProperty() const { return QVariant::fromValue(text_); }
    bool changeAttributedTextTo(const QVariant &value);
    QVariant storedText() const;
    bool takeStoredText(const QVariant &value);
    bool takePlainText(const QVariant &value);
    QVariant offsetProperty() const;
    QVariant storedOffset() const { return offset_.isNull() ? QVariant() : offsetProperty(); }
    bool changeOffsetTo(const QVariant &value);

    std::weak_ptr<ActionElement> element_;
    AttributedText text_;
    /// As it was read, with all that we can't show, and what we made of it. It is written back while the text
    /// is that one, so also after an undo.
    QByteArray textData_;
    AttributedText textAsRead_;
    quint64 textVersion_ = 0;
    QPointF offset_;
    bool visible_ = true;
    bool drawLeader_ = false;
    bool useCustomBackgroundColor_ = false;
    QByteArray backgroundColor_;
};
