#include "Output/Driver/CorvaneTask.h"

#include <gtest/gtest.h>

namespace
{

const KeyboardTask keyDown{TaskType::Keystroke, 0x31, 0};

TEST(CorvaneTask, GoesTheWayThatAllOfItsTasksCanGo)
{
    const struct {
        const char *what;
        std::function<void(CorvaneTask &)> build;
        CorvaneTask::Destination destination;
    } cases[] = {
        {"nothing", [](CorvaneTask &) {}, CorvaneTask::Unset},
        {"keys and pauses",
         [](CorvaneTask &task) {
             task.addDelay(5);
             task.addDesktopTask(keyDown);
             task.addTaskInfo(TaskRecord(TaskType::KeystrokesDelay, {20U}));
             task.addDesktopTask(keyDown);
         },
         CorvaneTask::Keyboard},
        {"moves and clicks",
         [](CorvaneTask &task) {
             task.addDesktopTask(RelativePointerTask{1, 1});
             task.addDesktopTask(MouseButtonTask{});
         },
         CorvaneTask::Pointer},
        {"keys and clicks",
         [](CorvaneTask &task) {
             task.addDesktopTask(keyDown);
             task.addDesktopTask(MouseButtonTask{});
             task.addDesktopTask(keyDown);
         },
         CorvaneTask::Mixed},
        {"a pause added as any task",
         [](CorvaneTask &task) {
             task.addDesktopTask(keyDown);
             task.addDesktopTask(DelayTask{5});
         },
         CorvaneTask::Mixed},
    };
    for (const auto &each : cases) {
        CorvaneTask task;
        each.build(task);
        EXPECT_EQ(task.destination(), each.destination) << each.what;
    }
}

TEST(CorvaneTask, IsPackedIntoRecordsThatDecodeToTheSameTasks)
{
    CorvaneTask task;
    task.addDesktopTask(keyDown);
    task.addDelay((quint64(1) << 32) + 250);
    EXPECT_EQ(task.taskData().toHex(), "07000000000031000000000000000000"
                                       "05000000fa0000000000000000000000");

    task.addKeystrokesDelay(7);
    task.addDesktopTask(MouseButtonTask{1, 2});
    task.addDesktopTask(RelativePointerTask{-70000, 3});
    task.addDesktopTask(AbsolutePointerTask{-1, 2, 3, 4, 5, 6});
    task.addDesktopTask(WindowPointerTask{-5, 6, WindowPointerTask::TopRight});
    task.addDesktopTask(ScrollWheelTask{-1, 2, 3});
    CorvaneTask decoded;
    for (qsizetype at = 0; at < task.taskData().size(); at += TaskRecord::size)
        decoded.addTaskInfo(TaskRecord(QByteArrayView(task.taskData()).sliced(at)));
    EXPECT_EQ(decoded.description(), task.description().replace("4294967546", "250"));
    EXPECT_EQ(decoded.taskArray().size(), 8U);

    for (const quint16 type : {0, 6, 13, 14, 0xFFFF}) {
        CorvaneTask empty;
        empty.addTaskInfo(TaskRecord(TaskType(type), {quint32(1)}));
        EXPECT_TRUE(empty.taskArray().empty()) << type;
    }
}

TEST(CorvaneTask, CopiesKeepWhatTheyHad)
{
    CorvaneTask task;
    task.addDesktopTask(keyDown);
    task.addKeyboardData(QByteArray(32, 'a'), QByteArray(32, 'A'));
    const CorvaneTask copy = task;
    task.addKeyboardData(QByteArray(16, 'b'), QByteArray(16, 'B'));
    task.addDesktopTask(MouseButtonTask{});
    EXPECT_EQ(copy.taskData(), QByteArray(32, 'a')) << "typed text stands for the whole list";
    EXPECT_EQ(copy.taskData(true), QByteArray(32, 'A'));
    EXPECT_EQ(copy.destination(), CorvaneTask::Keyboard);
}

} // namespace
