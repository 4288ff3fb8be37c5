// The weather: its timeline, sky, rain and wet road.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/engineerror.h"

struct GameEvent;
class Instance;
class Mesh;

struct ClockTime {
    float hours = 2, minutes = 34, seconds = 18;
};

class Weather : public GameComponent {
  public:
    void Init();
    void Restart();
    void UpdateFrame();            // main thread, every frame
    void SampleStep(double time);  // simulation thread, step A: takes the timeline's sample for the physics
    void GriplineStep(double time, int phase);  // simulation thread, step B: simulation time, phase 0-49
    void UpdateStep();                          // simulation thread, step B
    void SetWetWeekend(bool on);
    [[nodiscard]] bool HasNightLights() const;  // lights follow the light of day
    [[nodiscard]] bool IsWetWeekend() const;    // it has rained
    void ReceiveSample(const GameEvent& event);
    void ReceiveGripline(const GameEvent& event);
    void SetLightning(float level);  // 0 to 1
    void Post();

    // What is shown of it; main thread.
    void SetupGripline();  // when the track's collision mesh is there
    void UpdateSkyAndRain();
    void AddRoadReflector(Instance& instance);  // with its children
    double GetShownWetness() const;             // 0 to 1
    ClockTime GetDisplayedClock() const;

    // The wet road's triangles, by the surface cells of their corners. Those of a mesh stand together.
    std::vector<std::array<int32_t, 3>> wetTriangles;
    [[nodiscard]] int FindMeshTriangles(const Mesh& mesh) const;  // the first one, -1 for none
    // What lies on each surface cell, 0 to 255: groove, marbles, water, and the spare one. Simulation thread.
    std::vector<std::array<uint8_t, 4>> roadCells;
};

inline Weather* weather = nullptr;

[[nodiscard]] float GetAmbientLightLevel();    // of the sky, 0 to 1
[[nodiscard]] float GetNightLightThreshold();  // the level at which the track switches its lights on
