// Interval timers, and the engine's clock, which can be stopped.
#pragma once

#include "platform/system.h"

// Interval timer, seconds.
class Stopwatch {
  public:
    Stopwatch() { Start(); }
    void Start() { start = lap = platform::PerformanceTime(); }
    double GetElapsed() const { return platform::PerformanceTime() - start; }
    double GetLapTime() const { return platform::PerformanceTime() - lap; }
    double Lap() {  // since the previous lap or the start; begins a new one
        const double now = platform::PerformanceTime(), time = now - lap;
        lap = now;
        return time;
    }

  private:
    double start = 0, lap = 0;
};

// A clock that can be stopped. A new one is stopped, at 0.
class FrameTimer {
  public:
    void Restart(bool run) { accumulated = 0, running = run, stamp = platform::PerformanceTime(); }
    void Rewind() { Restart(true); }
    void Start() {
        if (!running) running = true, stamp = platform::PerformanceTime();
    }
    void Stop() {
        if (running) accumulated += platform::PerformanceTime() - stamp;
        running = false;
    }
    void SetTime(double seconds) { startValue = seconds; }
    double GetTime() const {
        return startValue + accumulated + (running ? platform::PerformanceTime() - stamp : 0);
    }
    bool IsRunning() const { return running; }

  private:
    double startValue = 0, accumulated = 0, stamp = 0;
    bool running = false;
};

// Engine timers 0 to 2; other numbers do nothing and give 0. The laps of timer 0 are the frame times. Timer 1
// serves the frame limiter with its laps, and limits the wait for the graphics card with its clock: laps are
// kept apart from the clock, and a restart does not disturb them.
void RestartEngineTimer(int n);
[[nodiscard]] double GetEngineTimerTime(int n);
double GetEngineTimerLap(int n);                 // s since the previous call
[[nodiscard]] double GetEngineTimerStep(int n);  // s, the last lap once more
