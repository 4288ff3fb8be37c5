// A vehicle's lamps: the textures that show them lit, and the lights that they throw on the scene.
#pragma once

#include <array>
#include <optional>

class Instance;
class Light;
class Mesh;
class Projector;
class Scene;

class VehicleLights {
  public:
    struct Switches {
        bool head = false, brake = false, reverse = false, warning = false;
        bool rain = false;  // the rain light, whatever the weather
    };

    void Find(Scene& scene, const Instance& body);
    void Reset(float rainLampWetness);
    void Update(const Switches& switches, double time, double wetness);  // applies only what has changed
    void SwitchOff();  // while the vehicle is not shown, so that it throws no light
    void ForgetHeadLights() { appliedHead.reset(); }

    float wetnessThreshold = 0;  // above it the rain light blinks
    // The lights that shine ahead; null where the model has none.
    Projector* beam = nullptr;
    std::array<Light*, 2> headLights{};  // left, right

  private:
    void SetHeadAndTailLights(bool on, bool braking) const;
    void SetBrakeLights(bool braking, bool withHeadLights) const;
    void ShowBrakeGlow(const Switches& switches) const;

    // The lamps on the driver's side and on the passenger's.
    struct LampPair {
        bool complete = false;
        std::array<Mesh*, 2> glows{};
        void ShowFrame(int frame) const;
    };
    LampPair headLamps, brakeLamps;
    Instance *rainLamp = nullptr, *reverseLamp = nullptr, *warningLamp = nullptr;
    std::array<Light*, 2> tailLights{}, brakeLights{};  // left, right

    float blinkPeriod = 1;  // s; no two vehicles blink together
    std::optional<bool> appliedHead, appliedBrake, appliedReverse, appliedWarning, appliedRain;
};
