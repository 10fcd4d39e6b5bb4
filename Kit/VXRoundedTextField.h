#pragma once

#include <QLabel>

/// A bold caption that can stand on a rounded ground in the accent colour, as while a drop would go to it.
/// The ground hugs the text, whatever the label's width.
class VXRoundedTextField : public QLabel
{
public:
    explicit VXRoundedTextField(const QString &text = {});

    bool roundedBackgroundVisible() const { return roundedBackgroundVisible_; }
    void setRoundedBackgroundVisible(bool isVisible);

private:
    void paintEvent(QPaintEvent *event) override;

    bool roundedBackgroundVisible_ = false;
};
