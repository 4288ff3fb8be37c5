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
    // The signals stand in the order in which the event holds their states, as half bytes.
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
    bool vehicleAtPitExit = false;  // a vehicle on the track is about to pass the pit exit

    void SetUp();
    void LocateLights();  // finds where the lights and officials stand along the lap
    void Restart();
    void Clear();

    int32_t GetState(Signal signal) const { return requested[signal]; }
    void SetLightState(Signal signal, int32_t state) { requested[signal] = state; }
    void RequestLightState(Signal signal, int32_t state);  // tells everybody of a change
    void UpdateStep();
    void UpdateFrame();
    void ApplyRaceLights(const GameEvent& event);  // main thread

  private:
    std::array<std::atomic<int32_t>, signalCount> requested{};  // main and simulation thread
    float lastBroadcast = 0;                                    // s

    void FindCautionLights();
    void UpdateOfficials();
    void Show(Signal signal, int32_t state);
    void Broadcast();
};
