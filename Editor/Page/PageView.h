#pragma once

#include <QAbstractScrollArea>

#include <memory>

class ElementPage;

/// The editing surface of a page with its scroll bars, as the page's pane holds it.
class PageView : public QAbstractScrollArea
{
public:
    explicit PageView(QWidget *parent = nullptr);

    /// Shows another page, or none.
    void displayPage(const std::shared_ptr<ElementPage> &page);
};
