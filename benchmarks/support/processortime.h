// Processor time in seconds. Unlike the clock on the wall it stands while other programs run.
#pragma once

#include <ctime>

inline double ReadClock(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}
inline double ReadThreadClock() { return ReadClock(CLOCK_THREAD_CPUTIME_ID); }
inline double ReadProcessClock() { return ReadClock(CLOCK_PROCESS_CPUTIME_ID); }

template <class Work>
double TimeOf(Work work) {
    const double start = ReadThreadClock();
    work();
    return ReadThreadClock() - start;
}
