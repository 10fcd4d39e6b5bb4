#include "Editor/Inspector/Help.h"

#include "Basics/Texts/HelpTexts.h"
#include "Kit/TextArea.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Bundle.h"

#include <QPointer>
#include <QTextBrowser>

using namespace Platform;
using namespace Inspector;

namespace
{

const HelpText *textOfClass(const Class *candidate)
{
    for (; candidate; candidate = candidate->base)
        for (const HelpText &text : helpTexts)
            if (qstrcmp(text.className, candidate->name) == 0)
                return &text;
    return nullptr;
}

HelpTopic topicOf(const HelpText *text)
{
    const auto *itsClass =
        static_cast<const ElementClass *>(text && text->className ? classNamed(text->className) : nullptr);
    if (!itsClass && !(text && text->title))
        return {};
    return {text->anchor, text->title ? Bundle::localized(text->title) : itsClass->elementUserVisibleType(),
            Bundle::localized(text->english).replace('\r', '\n')};
}

QString bookAsHTML()
{
    std::vector<HelpTopic> general, ofClasses;
    for (const HelpText &text : helpTexts)
        if (const HelpTopic topic = topicOf(&text); !topic.title.isEmpty())
            (text.className ? ofClasses : general).push_back(topic);
    std::ranges::sort(ofClasses, [](const HelpTopic &a, const HelpTopic &b) {
        return a.title.compare(b.title, Qt::CaseInsensitive) < 0;
    });
    QString html;
    for (const auto *topics : {&general, &ofClasses})
        for (const auto &[anchor, title, content] : *topics)
            html +=
                QString("<h3><a name='%1'>%2</a></h3><p>%3</p>")
                    .arg(anchor, title.toHtmlEscaped(), content.toHtmlEscaped().replace("\n\n", "</p><p>"));
    return html;
}

} // namespace

QString HelpLocalizer::stringWithIndex(qint64 index)
{
    return index >= 0 && index < numberedHelpTexts ? Bundle::localized(helpTexts[index].english) : QString();
}

HelpTopic Inspector::helpFor(const Elements &elements)
{
    if (elements.empty())
        return {};
    const HelpText *first = textOfClass(&elements.front()->classOf());
    if (std::ranges::all_of(elements,
                            [&](const auto &each) { return textOfClass(&each->classOf()) == first; }))
        return topicOf(first);
    const Panel *panel = panelFor(elements);
    return topicOf(panel && panel->mixedHelp ? textOfClass(classNamed(panel->mixedHelp)) : nullptr);
}

void Inspector::openHelpBook(const QString &anchor, QWidget *mainWindow)
{
    constexpr QSize size(480, 540);
    static QPointer<BasicTextArea<QTextBrowser>> book;
    if (!book) {
        book = new BasicTextArea<QTextBrowser>(mainWindow);
        book->setWindowFlag(Qt::Tool);
        closeByKeys(*book, {QKeySequence::Close, Qt::Key_Escape});
        book->setAttribute(Qt::WA_DeleteOnClose);
        book->setWindowTitle(localized("Gantrix Help"));
        book->setAccessibleName(book->windowTitle());
        book->document()->setDocumentMargin(12);
        book->setHtml(bookAsHTML());
        book->resize(size);
    }
    bringToFront(*book);
    book->moveCursor(QTextCursor::Start);
    book->scrollToAnchor(anchor);
}
