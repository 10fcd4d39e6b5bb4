#pragma once

#include <QRectF>
#include <QString>

#include <atomic>
#include <future>
#include <mutex>
#include <optional>
#include <vector>

namespace Platform
{

/// Asks a Wayland desktop where the pointer and the windows are. Only some tell, each in a way of its own.
/// The answers are parts of the whole desktop, since its pixels aren't always those of the X server. There is
/// none where the desktop doesn't tell, or not in time.
class DesktopPlaces
{
public:
    DesktopPlaces();

    /// Without a size.
    std::optional<QRectF> pointer() { return ask({}); }
    /// The frame of the window in front or, with a title, of the one of the same program that has it.
    std::optional<QRectF> window(const QString &title = "") { return ask(title); }
    /// How many a screenshot of the whole desktop has. The X server may count others.
    QSize pixels(QSize ofServer);
    /// Those who tell, KDE and GNOME, hold the pointer up where it enters another screen.
    bool holdsPointerUp() const { return answer_; }

private:
    using Question = std::optional<QString>; ///< a window's title, or nothing for the pointer
    std::optional<QRectF> ask(const Question &question);

    /// A place and, on GNOME, the pixels. It runs in a thread of its own.
    std::vector<double> (*answer_)(const Question &) = nullptr;
    std::mutex mutex_;
    std::future<std::vector<double>> lastAnswer_;
    std::atomic<QSize> pixels_;
};

} // namespace Platform
