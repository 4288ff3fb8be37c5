// Shows a recording at any time: poses the vehicles and the loose objects, and lets its events happen again.
// Simulation thread.
#pragma once

#include <array>
#include <bitset>
#include <map>
#include <optional>

#include "camera/replay/interpolation.h"
#include "camera/replay/recording.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

class LooseObjectPlayer {
  public:
    void Rebracket(float newTime);
    void AddSample(const ReplayRecord& record);
    bool AllHave(bool (InterpolationState::*side)() const) const;
    void DropStale();
    void Apply(const ReplayRecording& recording) const;

  private:
    std::map<LooseObjectKey, InterpolationState> states;  // of the objects that move
    float time = 0;
};

class ReplayPlayback {
  public:
    // `live`: the session goes on underneath, and nothing may happen again that would change it.
    ReplayPlayback(ReplayRecording& source, bool live) : recording(source), overLiveSession(live) {}

    void UpdatePlayback(double newTime);
    // Puts the vehicle where it was at the shown time. Its control mode must be `replayPlayback` meanwhile.
    void PoseSlot(VehicleSlot& slot);
    const InterpolationState& GetSamples(int slot) const { return samples[size_t(slot)]; }

  private:
    using Slots = std::bitset<VehicleSlot::count>;
    void LoadSamplesAround();
    void ReadSamples(int32_t group, int32_t direction, const Slots& wanted);
    std::optional<GameEvent> GetVehicleState(int slot) const;
    void ReplayEventsBetween(double from, double to);
    void ReplayGroupEvents(float from, float to, bool& standingsOff);
    void BringVerdictsUpToTime();
    void Repost(const GameEvent& event);
    void FindLostEffects();

    ReplayRecording& recording;
    const bool overLiveSession;
    std::optional<double> shownTime;
    float time = 0;  // s
    size_t verdictsGiven = 0;
    std::array<InterpolationState, VehicleSlot::count> samples;
    std::array<PackedGraphicsState, VehicleSlot::count> effects{};  // smoke and brake glow
    Slots effectsLost;  // slots whose last effects before the shown time are yet to be found
    LooseObjectPlayer objects;
};
