#pragma once

#include <QPointer>
#include <QWidget>

class ColorButton;
class MainImageView;
class QButtonGroup;
class QFileDialog;
class QLabel;
class QLineEdit;
class QSlider;

/// The screenshot viewer.
class ImageViewerController : public QWidget
{
public:
    explicit ImageViewerController(QWidget *mainWindow);
    ~ImageViewerController() override;

    /// A file that can't be shown changes nothing, and an alert names it.
    void openImageFile(const QString &path);

private:
    QLayout *makeModeButtons();
    void doOpenImage();
    void updateControls();

    MainImageView *view_;
    QButtonGroup *modes_;
    ColorButton *color_;
    QSlider *zoom_;
    QWidget *actualSize_;
    QLabel *instruction_, *location_, *distance_, *dimensions_;
    QLineEdit *filename_;
    QPointer<QFileDialog> openPanel_;
};
