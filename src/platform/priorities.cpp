// The priority of threads and of the process, and the processors that they may use.
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include <thread>

#include "platform/system.h"

namespace platform {

// Turns the program's priority levels into Linux scheduling: round robin for the upper two where
// the system grants it, nice values from -10 to 10 otherwise. Beside that it sets a processor mask
// and answers two questions about threads and processors.
bool SetThreadPriority(Priority priority) {
    if (priority == Priority::realtime || priority == Priority::high) {
        sched_param parameters{};
        parameters.sched_priority = priority == Priority::realtime ? 10 : 1;
        if (pthread_setschedparam(pthread_self(), SCHED_RR, &parameters) == 0) return true;
    }
    // Reached for low and normal, and when round robin was refused. The policy goes back first,
    // because a nice value has no effect under SCHED_RR.
    const sched_param shared{};
    pthread_setschedparam(pthread_self(), SCHED_OTHER, &shared);
    const int nice = priority == Priority::low ? 10 : priority == Priority::normal ? 0 : -10;
    return setpriority(PRIO_PROCESS, id_t(gettid()), nice) == 0;
}
bool SetProcessPriority(Priority priority) {
    const int nice = priority == Priority::low ? 10 : priority == Priority::normal ? 0 : -10;
    return setpriority(PRIO_PROCESS, 0, nice) == 0;
}
bool SetProcessorMask(uint64_t mask) {
    cpu_set_t set;
    CPU_ZERO(&set);
    // Bit i stands for processor i: mask 5 allows processors 0 and 2.
    for (int i = 0; i < 64; ++i)
        if (mask >> i & 1) CPU_SET(i, &set);
    return sched_setaffinity(0, sizeof set, &set) == 0;
}
uint64_t CurrentThreadId() {
    static thread_local const auto id = uint64_t(gettid());  // asked in every step: spare the system call
    return id;
}
// The library gives 0 when it cannot tell the number.
int ProcessorCount() { return std::max(1, int(std::thread::hardware_concurrency())); }

}  // namespace platform
