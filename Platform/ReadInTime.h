#pragma once

#include <chrono>
#include <future>
#include <thread>

namespace Platform
{

/// The calling thread has none of the program's files open any more but those of its input and output. What
/// it opens from now on is open in no other thread, so nothing that keeps a file open may first be used
/// there.
void leaveOurFiles();

/// Reads files that are not ours in a thread of its own. On a network share that hangs it never returns, and
/// its thread can't be ended, not even with the process. So it holds none of the locks and pipes by which
/// others notice that end.
template <class Read, class Result = std::invoke_result_t<Read>>
std::future<Result> readApart(Read read)
{
    std::packaged_task<Result()> task([read = std::move(read)] {
        leaveOurFiles();
        return read();
    });
    std::future<Result> result = task.get_future();
    std::thread(std::move(task)).detach();
    return result;
}

/// What the function reads, or the other value when it takes too long. Its thread is left behind then.
template <class Read, class Result = std::invoke_result_t<Read>>
Result readInTime(Read read, Result otherwise = {},
                  std::chrono::milliseconds longest = std::chrono::seconds(1))
{
    std::future<Result> result = readApart(std::move(read));
    return result.wait_for(longest) == std::future_status::ready ? result.get() : std::move(otherwise);
}

} // namespace Platform
