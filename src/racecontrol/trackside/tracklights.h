// The start light, the lights and officials at both ends of the pit lane, and the caution lights. The
// simulation thread requests states; the main thread shows them.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/vector.h"

class Animation;
class Instance;
struct GameEvent;

struct PitLight {
    enum : int32_t { open, warning, closed };
};

// A state is a frame of the light's texture; 0 is dark.
struct TrackLight {
    int32_t shown = 0;
    Instance *light = nullptr, *glow = nullptr;  // none where the track lacks them

    void SetUpLight(std::string_view lightName, std::string_view glowName);
    void ShowLightState(int32_t state);
};

struct PitOfficial {
    enum : int32_t { idle, hold, wave };
    int32_t shown = -1;
    Instance* figure = nullptr;
    float lapDistance = 0;  // m, on the pit lane
    std::array<Animation*, 3> animations{};

    void SetUpOfficial(std::string_view name);
    void SetOfficialState(int32_t state);
};

class TrackLights {
  public:
    // In the order of the event's half bytes.
    enum Signal {
        startSignal,
        cautionSignal,
        pitInSignal,
        pitOutSignal,
        pitInOfficialSignal,
        pitOutOfficialSignal,
        signalCount
    };

    TrackLight start, pitIn, pitOut;
    std::vector<TrackLight> cautionLights;
    PitOfficial pitInOfficial, pitOutOfficial;
    float pitExitDistance = 0;  // m of the lap, where the pit exit's light stands
    std::optional<Vec3> pitExitPosition;
    bool vehicleAtPitExit = false;  // one on the track is about to pass it

    void SetUp();
    void LocateLights();  // along the lap
    void Restart();
    void Clear();

    int32_t GetState(Signal signal) const { return requested[signal]; }
    void SetLightState(Signal signal, int32_t state) { requested[signal] = state; }
    void RequestLightState(Signal signal, int32_t state);  // tells everybody of a change
    void UpdateStep();
    void UpdateFrame();
    void ApplyRaceLights(const GameEvent& event);  // main thread

  private:
    std::array<std::atomic<int32_t>, signalCount> requested{};  // both threads
    float lastBroadcast = 0;                                    // s

    void FindCautionLights();
    void UpdateOfficials();
    void Show(Signal signal, int32_t state);
    void Broadcast();
};
