// The mechanic who stands before the player's garage, holds the vehicle back while others come along the pit
// lane, and then waves it out.
//
// The simulation thread decides what he signals; the main thread places and animates him.
#pragma once

#include <array>
#include <mutex>

#include "racecontrol/pits/crewfigure.h"

class VehicleSlot;

class ExitWorker {
  public:
    enum class State { hidden, holding, releasing, released };

    ExitWorker(Scene* scene, int slotIndex);
    ~ExitWorker();

    void Place(VehicleSlot& slot);
    void Hide() { Begin(State::hidden); }
    void Hold() { Begin(State::holding); }
    State GetState() const;

    void Update(VehicleSlot& slot);
    void Advance(float frameTime, bool inPicture = true);

  private:
    // There are two: one for a pit lane that runs to the left as one leaves the garage, one for the right.
    struct Signaller {
        Figure figure;
        float holdEnd = 0, wavePoint = 0, waveEnd = 0;  // s; the wave repeats from `wavePoint`

        void Load(Scene& scene, std::string_view name, std::string_view hold, std::string_view wave);
    };

    void Begin(State newState);

    mutable std::mutex lock;
    Signaller left, right;
    Signaller* active = nullptr;
    State state = State::hidden;
    float time = 0;  // s
};
