#pragma once

#include "Output/Driver/VirtualDesktopTask.h"

#include <QByteArray>
#include <QSharedDataPointer>

#include <vector>

/// A text that leaves character by character. Which keys type it depends on how Caps Lock stands by then.
struct TypedText {
    QString text;
    quint32 pause = 0; ///< after each character, in milliseconds
};

/// A task list: what an output block does when it acts. Copies share their content until one of them is
/// changed, so that handing a list to another thread costs next to nothing.
class CorvaneTask
{
public:
    /// The way that the list takes out of the program.
    enum Destination {
        Unset = 0,
        Mixed = 1,    ///< task by task
        Keyboard = 3, ///< as records for the master driver
        Pointer = 4   ///< task by task
    };

    /// What the master driver takes in one go.
    static constexpr qsizetype longestData = 4096;

    CorvaneTask();
    ~CorvaneTask();
    CorvaneTask(const CorvaneTask &);
    CorvaneTask(CorvaneTask &&) noexcept;
    CorvaneTask &operator=(const CorvaneTask &);
    CorvaneTask &operator=(CorvaneTask &&) noexcept;

    void addTaskInfo(const TaskRecord &record);
    void addDesktopTask(const VirtualDesktopTask &task);
    /// Whole records of typed text, and those that type it while Caps Lock is on. They are then all that
    /// `taskData` answers.
    void addKeyboardData(QByteArrayView records, QByteArrayView recordsWithCapsLock);
    void addKeyboardData(QByteArrayView records) { addKeyboardData(records, records); }
    /// For texts that are too long to be kept as records.
    void setText(const TypedText &text);
    /// Pauses leave the destination alone, so that a keyboard list stays one.
    void addDelay(quint64 milliseconds);
    /// So that games see what was pressed or released. Some milliseconds may have passed already.
    void addPauseForGames(quint64 passed = 0);
    void addKeystrokesDelay(quint64 milliseconds);

    /// Says whose list it is, by a number that only that block has.
    void setHolder(quint64 holder);
    quint64 holder() const;

    Destination destination() const;
    const std::vector<VirtualDesktopTask> &taskArray() const;
    /// Whether it presses a key or button. Typed text doesn't count.
    bool presses() const;
    /// The list as records; in a hurry without its pauses for games.
    const QByteArray &taskData(bool isCapsLockOn = false, bool isInHurry = false) const;
    /// Null when there is none.
    const TypedText *text() const;

    QString description() const;

private:
    struct Content;

    void append(const VirtualDesktopTask &task, bool isForGames = false);
    void updateCurrentDestination(Destination destination);

    QSharedDataPointer<Content> content_;
};
