#pragma once

#include <chrono>
#include <future>
#include <thread>

namespace Platform
{

/// What the function reads from files, or the other value when it takes too long: on a network share that
/// hangs it never returns, and its thread is left behind.
template <class Read, class Result = std::invoke_result_t<Read>>
Result readInTime(Read read, Result otherwise = {},
                  std::chrono::milliseconds longest = std::chrono::seconds(1))
{
    std::packaged_task<Result()> task(std::move(read));
    std::future<Result> result = task.get_future();
    std::thread(std::move(task)).detach();
    return result.wait_for(longest) == std::future_status::ready ? result.get() : std::move(otherwise);
}

} // namespace Platform
