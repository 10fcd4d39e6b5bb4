#include "Editor/Preferences/SampleNoteView.h"

#include "Editor/Pictures/NoteBox.h"
#include "Editor/Pictures/PagePainter.h"
#include "Editor/Preferences/PreferenceValues.h"
#include "Kit/Look.h"
#include "Programming/Notes/ElementNote.h"

#include <QPainter>
#include <QRandomGenerator>

static constexpr const char *samples[] = {
    "Ariadne gave Theseus a ball of thread before he entered the labyrinth. He tied one end to the door, "
    "slew "
    "the Minotaur, and followed the thread back to the daylight.",
    "Daedalus made wings of feathers and wax for himself and his son. He warned Icarus to fly neither too "
    "low "
    "nor too high, but the boy heard only the first half.",
    "For three years Penelope wove a shroud by day and unravelled it by night, for she had promised to "
    "choose "
    "among her suitors once it was finished.",
    "Eratosthenes learned that at midsummer the sun cast no shadow in Syene. He measured a shadow in "
    "Alexandria on the same day, and from it worked out the size of the Earth.",
    "The oracle told the Athenians to trust in a wooden wall. Themistocles persuaded them that it meant "
    "their "
    "ships, and at Salamis he was proved right.",
    "After ten years before Troy the Greeks burned their camp and sailed out of sight. They left a wooden "
    "horse on the shore, and the Trojans pulled it into the city themselves.",
    "Solon gave Athens its new laws and had the citizens swear to keep them. Then he went abroad for ten "
    "years, so that nobody could make him change any.",
    "Whoever undid the knot at Gordium was to rule all Asia. Alexander looked for its ends for a while, and "
    "then drew his sword.",
    "Atalanta would marry only a man who could outrun her. Hippomenes dropped three golden apples along the "
    "course, and she stooped for each of them.",
    "Archimedes saw the water rise as he stepped into his bath, and knew how to test the king's crown. He "
    "ran "
    "home through Syracuse without stopping to dress.",
    "Heracles was told to clean the stables of Augeas in a single day. He broke two gaps in the wall and led "
    "two rivers through the yard.",
    "Croesus asked at Delphi whether he should march against Persia, and was told that he would destroy a "
    "great empire. He did not think to ask which one.",
};

SampleNoteView::SampleNoteView(PropertiesController &controller, const Forms::Control &control)
    : ControlView(controller, control)
{
    setAccessibleName(localized("Sample Note"));
}

void SampleNoteView::showEvent(QShowEvent *)
{
    text_ = samples[QRandomGenerator::global()->bounded(int(std::size(samples)))];
}

void SampleNoteView::paintEvent(QPaintEvent *)
{
    const Forms::Values &values = controller_.values();
    const QColor grey = NoteBox::defaultBackgroundColor(nullptr);
    const Color background(Color::CalibratedRGB, {grey.redF(), grey.greenF(), grey.blueF(),
                                                  values["NoteBackgroundAlpha"].toDouble()});
    const auto note = std::make_shared<ElementNote>();
    note->setProperties({{"AttributedText",
                          QVariant::fromValue(AttributedText(text_, PreferenceValues::noteStyleIn(values)))},
                         {"UseCustomBackgroundColor", true},
                         {"BackgroundColor", background.vxw_archivedData()}});
    const NoteBox box(*note, size().shrunkBy({20, 10, 20, 10}));

    QPainter painter(this);
    const QPoint middle = rect().center();
    painter.translate(middle);
    PagePainter::drawBackground(painter, rect().translated(-middle), true, values["VisibleGrid"].toBool());
    painter.translate(-box.noteBounds().center().toPoint());
    box.drawNote(painter);
    painter.resetTransform();
    painter.setPen(Look::text(30));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
