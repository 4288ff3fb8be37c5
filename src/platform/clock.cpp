// Clocks and waiting.
#include "platform/system.h"

#include <chrono>
#include <thread>
#if defined(__x86_64__)
#include <x86intrin.h>
#endif

namespace platform {

namespace {

// The time of the first call. A global would not do: stopwatches that are globals of other files may be made
// before it.
std::chrono::steady_clock::time_point GetProcessStart() {
    static const auto start = std::chrono::steady_clock::now();
    return start;
}

}  // namespace

double PerformanceTime() {
    const auto start = GetProcessStart();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
uint32_t TickCount() {
    return uint32_t(std::chrono::duration_cast<std::chrono::milliseconds>(
                        std::chrono::steady_clock::now().time_since_epoch())
                        .count());
}
void SleepMs(double duration) {
    std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(duration));
}
void SleepUntil(double performanceTime) {
    std::this_thread::sleep_until(GetProcessStart() +
                                  std::chrono::duration_cast<std::chrono::steady_clock::duration>(
                                      std::chrono::duration<double>(performanceTime)));
}

uint64_t ReadCycleCounter() {
#if defined(__x86_64__)
    return __rdtsc();
#else
    return uint64_t(std::chrono::steady_clock::now().time_since_epoch().count());
#endif
}

}  // namespace platform
