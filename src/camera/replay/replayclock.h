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
        dropBookmark,  // these two only have names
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
    std::atomic<double> lastChange{0};     // s, by the last step
    std::atomic<int32_t> mode{PlaybackMode::stop};

    void Reset(double newTime, StepKind newKind);
    void SetPlaybackMode(int32_t newMode);
    void SetPosition(float fraction);  // it stays there for a moment, so that a slider can hold it
    float GetPositionFraction() const;
    // `endGrows`: the session goes on, so that the end is no reason to stop.
    void Step(const Keys& keys, bool endGrows);

  private:
    void SetTime(double newTime);
    StepKind ReadReplayKeys(const Keys& keys) const;

    StepKind kind = stand;  // while no key is held
    float hold = 0;         // s
};
