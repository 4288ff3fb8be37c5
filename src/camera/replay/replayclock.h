// The time that a replay shows, and how it moves with each simulation step. The simulation thread changes it;
// any thread may read what is atomic.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string_view>

struct PlaybackMode {
    enum : int32_t {
        begin,
        end,
        reverseScanFast,
        reverseScan,
        playBackwards,
        slowBackwards,
        stop,
        slowMotion,
        play,
        forwardScan,
        forwardScanFast,
        dropBookmark,  // there are buttons for bookmarks, but they have no effect
        removeBookmark,
    };
    [[nodiscard]] static std::string_view GetModeName(int32_t mode);
};

class ReplayClock {
  public:
    enum StepKind { fastBack, back, slowBack, stand, slowForward, forward, fastForward };
    struct Keys {
        bool up = false, down = false, left = false, right = false, control = false;
    };

    std::atomic<double> start{0}, end{0};  // s, of the recording
    std::atomic<double> time{0};           // s
    std::atomic<double> lastChange{0};     // s by which the last step moved `time`
    std::atomic<int32_t> mode{PlaybackMode::stop};

    void Reset(double newTime, StepKind newKind);
    void SetPlaybackMode(int32_t newMode);
    void SetPosition(float fraction);  // the time then stands for a moment, so that a slider can hold it
    float GetPositionFraction() const;
    // With `endGrows` the session goes on, so that the replay does not stop at its end.
    void Step(const Keys& keys, bool endGrows);

  private:
    void SetTime(double newTime);
    StepKind ReadReplayKeys(const Keys& keys) const;

    StepKind kind = stand;  // how the time moves while no key is held
    float hold = 0;         // s for which the time still stands after `SetPosition`
};
