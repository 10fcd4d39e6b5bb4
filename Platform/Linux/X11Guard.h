#pragma once

#include <QtGlobal>

#include <atomic>
#include <memory>

namespace Platform
{

struct X11Connection;

/// The X server keeps pressed what a program pressed before it ended. A small process beside ours waits for
/// that end, whatever brings it, and releases what was left.
class X11Guard
{
public:
    X11Guard();
    ~X11Guard();
    X11Guard(const X11Guard &) = delete;
    X11Guard &operator=(const X11Guard &) = delete;

    /// Keys and buttons by the server's numbers.
    void setKey(quint8 number, bool isDown) { held_->keys[number] = isDown; }
    void setButton(quint8 number, bool isDown) { held_->buttons[number] = isDown; }

private:
    /// In memory that both processes see.
    struct Held {
        std::atomic<bool> keys[256];
        std::atomic<bool> buttons[256];
    };

    [[noreturn]] void waitAndRelease(int ourEnd, int server, int testExtension) const;

    Held *held_;
    std::unique_ptr<X11Connection> connection_; ///< for the other process, which can't open one
    int program_ = -1;                          ///< closed when our process ends
    int guard_ = -1;
};

} // namespace Platform
