// The helicopter that circles over some tracks. It is only seen and heard, so the main thread moves it, once
// a frame.
#pragma once

#include <memory>
#include <optional>

class Animation;
class Instance;
class Material;
namespace beepSoundSystem {
class beepSound;
}

class TrackHelicopter {
  public:
    explicit TrackHelicopter(Instance& object);
    ~TrackHelicopter();

    void RandomisePhase();
    void Update(float time);  // s of simulation or replay time

  private:
    Instance& instance;
    std::unique_ptr<beepSoundSystem::beepSound> sound;
    Animation* flight = nullptr;
    const Material* rotor = nullptr;
    bool rotorStands = true;
    float phase = 0;  // s that the flight is ahead of the time given to `Update`
    std::optional<float> lastTime;
};
