/*
 * Moves the time of a replay step by step, at a speed that follows from the held keys or else from
 * the last playback mode. `SetPlaybackMode` turns a mode into the lasting `kind`; `Step` looks up
 * its speed in `steps` and reports through `mode` and `lastChange`. Except in `Reset`, these
 * methods change the time through `SetTime`, which keeps it within the recording.
 */
#include "camera/replay/replayclock.h"

#include "game/game.h"

namespace {

// Indexed by the values of `PlaybackMode`, so the order must match. Modes without a step kind
// stand still.
constexpr struct {
    std::string_view name;
    ReplayClock::StepKind kind = ReplayClock::stand;
} modes[] = {{"Begin"},
             {"End"},
             {"Reverse Scan (Fast)", ReplayClock::fastBack},
             {"Reverse Scan", ReplayClock::fastBack},
             {"Play Backwards", ReplayClock::back},
             {"", ReplayClock::slowBack},
             {"Stop"},
             {"", ReplayClock::slowForward},
             {"Play", ReplayClock::forward},
             {"Forward Scan", ReplayClock::fastForward},
             {"Forward Scan (Fast)", ReplayClock::fastForward},
             {"Drop Bookmark"},
             {"Remove Bookmark"}};

// Indexed by `StepKind`.
constexpr struct {
    double speed;  // 1: as it happened
    int32_t shownMode;
} steps[] = {{-4, PlaybackMode::playBackwards},     {-1, PlaybackMode::playBackwards},
             {-0.125, PlaybackMode::slowBackwards}, {0, PlaybackMode::stop},
             {0.125, PlaybackMode::slowMotion},     {1, PlaybackMode::play},
             {4, PlaybackMode::forwardScan}};

}  // namespace

std::string_view PlaybackMode::GetModeName(int32_t mode) {
    // A negative mode becomes a huge `size_t` and fails the range test.
    return size_t(mode) < std::size(modes) && !modes[mode].name.empty() ? modes[mode].name : "No Description";
}

void ReplayClock::Reset(double newTime, StepKind newKind) {
    time = newTime;
    kind = newKind;
    mode = PlaybackMode::stop;
    lastChange = hold = 0;
}

// `start` is applied last and wins should `end` lie before it.
void ReplayClock::SetTime(double newTime) { time = std::max(std::min(newTime, end.load()), start.load()); }

void ReplayClock::SetPlaybackMode(int32_t newMode) {
    if (newMode < PlaybackMode::begin || newMode > PlaybackMode::forwardScanFast) return;
    if (newMode == mode && newMode == PlaybackMode::reverseScan) newMode = PlaybackMode::reverseScanFast;
    if (newMode == mode && newMode == PlaybackMode::forwardScan) newMode = PlaybackMode::forwardScanFast;
    mode = newMode;
    kind = modes[newMode].kind;
    if (newMode == PlaybackMode::begin) SetTime(start);
    if (newMode == PlaybackMode::end) SetTime(end);
}

void ReplayClock::SetPosition(float fraction) {
    // Put this way round, the test also turns away NaN.
    if (!(fraction >= 0 && fraction <= 1)) return;
    SetTime(start + fraction * (end - start));
    hold = 0.125f;
}

float ReplayClock::GetPositionFraction() const {
    const double length = end - start;
    return length > 0 ? float(std::clamp((time - start) / length, 0.0, 1.0)) : 0;
}

// Up wins over left, left over down, down over right. `kind` stays as it is, so that the replay
// goes on as before once the keys are released.
ReplayClock::StepKind ReplayClock::ReadReplayKeys(const Keys& keys) const {
    if (keys.up) return stand;
    if (keys.left) return keys.control ? fastBack : keys.down ? slowBack : back;
    if (keys.down) return slowForward;
    return keys.right ? fastForward : kind;
}

void ReplayClock::Step(const Keys& keys, bool endGrows) {
    const auto& step = steps[hold > 0 ? stand : ReadReplayKeys(keys)];
    if (hold > 0) hold -= float(Game::stepLength);
    // `start` and `end` may have moved since the last step. Clamping first keeps that correction
    // out of `lastChange`.
    SetTime(time);
    const double before = time;
    SetTime(before + step.speed * Game::stepLength);
    lastChange = time - before;
    // `kind` is left alone at either end, so the replay moves on by itself when `end` grows.
    mode = time <= start || (time >= end && !endGrows) ? PlaybackMode::stop
           : time >= end                               ? PlaybackMode::play
                                                       : step.shownMode;
}
