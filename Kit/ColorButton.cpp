#include "Kit/ColorButton.h"

#include "Kit/Look.h"
#include "Kit/Widgets.h"

#include <QColorDialog>
#include <QPainter>

ColorButton::ColorButton(std::function<void(const QColor &)> chosen, bool hasOpacity)
    : chosen_(std::move(chosen)), hasOpacity_(hasOpacity)
{
    Widgets::prepareButton(*this, {}, [this] { choose(); }, {});
    setIconSize({32, 14});
}

void ColorButton::setColor(const QColor &color)
{
    color_ = color;
    QPixmap swatch(iconSize());
    swatch.fill(palette().color(QPalette::Base));
    QPainter painter(&swatch);
    painter.setPen(Look::text(45));
    painter.setBrush(color_);
    painter.drawRect(swatch.rect().adjusted(0, 0, -1, -1));
    painter.end();
    setIcon(color.isValid() ? QIcon(swatch) : QIcon());
}

void ColorButton::choose()
{
    auto *dialog = new QColorDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setOption(QColorDialog::ShowAlphaChannel, hasOpacity_);
    dialog->setCurrentColor(color_.isValid() ? color_ : Qt::white);
    connect(dialog, &QColorDialog::colorSelected, this, [this](const QColor &color) {
        if (!color_.isValid() || color.rgba() != color_.rgba())
            chosen_(color);
    });
    dialog->open();
}
